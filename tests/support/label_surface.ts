import type { LabelSurface } from '../../src/open_model/labels/label_sprites.ts'

/** A canvas that draws nothing; every letter is half as wide as the font is high. */
export const labelSurface: LabelSurface = {
  devicePixelRatio: () => 1,
  createCanvas: () => {
    const context = new Proxy(
      { measureText: (text: string) => ({ width: text.length * 12 }) },
      { get: (target, key) => Reflect.get(target, key) ?? (() => {}), set: () => true },
    )
    return { width: 0, height: 0, getContext: () => context } as unknown as HTMLCanvasElement
  },
}
