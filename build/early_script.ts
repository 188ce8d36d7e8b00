import type { Plugin } from 'vite'

const PROGRAM = '<script type="module"'

/** Makes an entry of the build a script of its own, which the page runs before its program. */
export function earlyScript(entry: string): Plugin {
  return {
    name: 'early-script',
    transformIndexHtml: {
      order: 'post',
      handler(markup, { bundle }) {
        const script = Object.values(bundle ?? {}).find(
          (file) => file.type === 'chunk' && file.name === entry,
        )
        if (!script) return markup
        return markup.replace(
          PROGRAM,
          `${PROGRAM} crossorigin src="./${script.fileName}"></script>\n    ${PROGRAM}`,
        )
      },
    },
  }
}
