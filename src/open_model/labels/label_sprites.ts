/*
 * Turns a text and its options into a sprite whose picture is one part of a shared page.
 * `LabelMaker` lays out and measures the lines, gets a place on a page, paints there, and keeps
 * the result under a key, so that an equal label is not painted again. The sprite then gets its
 * size, its anchor and a record of how it was made. `LabelSprite` takes the view into account when
 * it is drawn or hit. `fixScreenLabelScales` needs labels that already hang in the model, since it
 * reads the scale of their parents.
 */
import {
  type Camera,
  Color,
  type Intersection,
  LineBasicMaterial,
  type Object3D,
  type Raycaster,
  type Scene,
  Sprite,
  SpriteMaterial,
  type Texture,
  Vector3,
  Vector4,
  type WebGLRenderer,
} from 'three'
import type { ColorRecord } from '../../base/model/decoded_objects.ts'
import { dataOf, type LabelMetrics, type LabelOptions, materialDataOf } from '../../base/model/object_data.ts'
import { installLineLift } from '../../base/view/line_lift.ts'
import {
  installScreenSizeInAllProjections,
  installTextDepthBias,
  labelScaleIn,
  setLabelView,
} from '../../base/view/shader_patches.ts'
import {
  defaultLabelColor,
  isOnlyLetters,
  type LabelPaint,
  labelBox,
  labelFontList,
  labelFontSize,
  labelLineHeight,
  labelLines,
  labelPaint,
  labelPixelRatio,
  labelSize,
} from '../core/label_layout.ts'
import { createLabelPages } from './label_pages.ts'

/**
 * Among transparent objects, three draws those of a higher order later, so labels are painted over
 * the others.
 */
const LABEL_RENDER_ORDER = 1000
const white = { r: 255, g: 255, b: 255 }

/** Where labels are drawn; tests hand in a stand-in. */
export interface LabelSurface {
  createCanvas(): HTMLCanvasElement
  devicePixelRatio(): number
}

const pageSurface: LabelSurface = {
  createCanvas: () => document.createElement('canvas'),
  devicePixelRatio: () => window.devicePixelRatio,
}

interface LabelTexture {
  /** One page has those of many labels. */
  texture: Texture
  /** In texture pixels. */
  textureWidth: number
  textureHeight: number
  lineCount: number
  /** Canvas pixels; the texture has `pixelRatio` times as many. */
  width: number
  height: number
  glyphHeight: number
  pixelRatio: number
}

/** Makes the sprites that show texts of the model, and what their lines are drawn with. Equal labels share one texture. */
export class LabelMaker {
  /**
   * The key is put together in `labelTexture` from text, font, ground, outline, side, colour and
   * the ratio of the screen.
   */
  private readonly textures = new Map<string, LabelTexture>()
  private readonly lineMaterials = new Map<string, LineBasicMaterial>()
  private readonly surface: LabelSurface
  private readonly pages: ReturnType<typeof createLabelPages>
  /**
   * A canvas of its own, made with the first label: lines are measured before it is known how
   * large a place on a page they need.
   */
  private measuring: CanvasRenderingContext2D | null = null

  /** `sendTexture`: see `createLabelPages`. */
  constructor(surface: LabelSurface = pageSurface, sendTexture?: (texture: Texture) => void) {
    this.surface = surface
    // The function is handed over without its surface, so a `createCanvas` that relies on `this`
    // would not find it.
    this.pages = createLabelPages(surface.createCanvas, sendTexture)
  }

  /**
   * Without a colour the default one is used. The given options are copied, since a scale may be
   * written into them below and the caller may use one object for many labels.
   */
  createLabelSprite(text: string, drawColor?: ColorRecord | null, givenOptions: LabelOptions = {}): Sprite {
    const color = drawColor ?? defaultLabelColor
    const label = this.labelTexture(text, color, givenOptions)
    const options = { ...givenOptions }
    // The height of the letters is known only after measuring, so this has to follow
    // `labelTexture`. A box 40 high around letters 20 high gives 2.
    if (options.normalizeGlyphHeight) options.displayHeightScale = label.height / label.glyphHeight

    const sprite = new LabelSprite(labelMaterial(label.texture, options))
    const { spriteWidth, spriteHeight, ...size } = labelSize(options, label.lineCount, label)
    // A new array with each call: the base scale and the desired scale are kept apart, and a
    // change to one leaves the other as it is.
    const scale = (): [number, number, number] => [spriteWidth, spriteHeight, 1]
    sprite.scale.set(...scale())
    sprite.center.set(options.centerX ?? 0.5, options.centerY ?? 0.5)
    sprite.renderOrder = LABEL_RENDER_ORDER

    const metrics: LabelMetrics = {
      text,
      pixelWidth: label.width,
      pixelHeight: options.pixelHeight || 22,
      lineCount: label.lineCount,
      ...size,
      texturePixelRatio: label.pixelRatio,
      textureWidth: label.textureWidth,
      textureHeight: label.textureHeight,
    }
    const data = dataOf(sprite)
    data.tavikBaseLabelScale = scale()
    // What is needed to make the label again: the text as given, a copy of the colour, and the
    // options with the scale that was worked out above.
    data.tavikLabelRecipe = { rawText: String(options.rawText ?? text), drawColor: { ...color }, options }
    // Only an explicit `false` puts a label into the world; left out, the option means a constant
    // size on the screen. `labelMaterial` decides by the same rule, and both must agree.
    // `fixScreenLabelScales` finds its labels by the desired scale, which only those on the screen
    // get.
    if (options.screenSpace === false) {
      data.tavikLabelMode = 'world'
      data.tavikWorldSpaceLabel = metrics
    } else {
      data.tavikLabelMode = 'screen'
      data.tavikScreenSpaceLabel = metrics
      data.tavikScreenDesiredScale = scale()
    }
    return sprite
  }

  /** Gives all labels to the graphics card, some with each step. */
  sendLabels = () => this.pages.sendRest()

  /** For the lines of dimensions and leaders: those of one colour share it, and so can be drawn in one call. */
  lineMaterial({ r, g, b }: ColorRecord): LineBasicMaterial {
    // Alpha is not part of the key: all these lines have the same opacity.
    const key = `${r} ${g} ${b}`
    let material = this.lineMaterials.get(key)
    if (!material) {
      material = new LineBasicMaterial({
        color: new Color(r / 255, g / 255, b / 255),
        depthWrite: false,
        transparent: true,
        opacity: 0.95,
      })
      installLineLift(material)
      this.lineMaterials.set(key, material)
    }
    return material
  }

  /**
   * Finds or paints the picture of a label. A known one is returned before anything is measured or
   * painted.
   */
  private labelTexture(text: string, color: ColorRecord, options: LabelOptions): LabelTexture {
    const fontSize = labelFontSize(options.fontHeight)
    const weight = `${options.italic ? 'italic ' : ''}${options.bold ? 'bold ' : ''}`
    const font = `${weight}${fontSize}px ${labelFontList(options.fontFace)}`
    const lineHeight = labelLineHeight(fontSize)
    const { r, g, b, a } = color
    const background = options.background === true
    // Round corners count only with a ground, so without one the option makes no second picture.
    const rounded = background && options.rounded === true
    const outlined = options.textOutline !== false
    const screenRatio = this.surface.devicePixelRatio()
    const side = options.centerX ?? 0.5
    // The side is in it because the lines are aligned within the picture, and the ratio because a
    // label made after a move to a sharper screen needs more pixels.
    const key = [text, font, background, rounded, outlined, side, r, g, b, a, screenRatio].join('|')
    const known = this.textures.get(key)
    if (known) return known

    const lines = labelLines(text, lineHeight, rounded)
    const box = labelBox(this.measureLines(lines, font), fontSize, lineHeight)
    const paint = labelPaint(isOnlyLetters(options) ? { ...white, a } : color, background)
    // Pictures get smaller once the pages have had to shrink. With a ratio of 2 and pages at 0.75,
    // a box of 100 by 30 is painted with 1.5, on 150 by 45 texture pixels.
    const pixelRatio = labelPixelRatio(box, screenRatio) * this.pages.pictureScale()
    const textureWidth = Math.ceil(box.width * pixelRatio)
    const textureHeight = Math.ceil(box.height * pixelRatio)
    // It has to be painted before the next picture is added: that one may shrink this page, which
    // then goes on with another canvas and another context.
    const { context, left, top, texture } = this.pages.addPicture(textureWidth, textureHeight)
    // The context belongs to the whole page. Without `restore` the next label would be cut off at
    // this one's edges and moved by its offset; without the clip, an outline could run into a
    // neighbour.
    context.save()
    context.beginPath()
    context.rect(left, top, textureWidth, textureHeight)
    context.clip()
    context.translate(left, top)
    // From here on everything is measured in pixels of the box, and the drawing functions need not
    // know the ratio.
    context.scale(pixelRatio, pixelRatio)
    if (paint.background) drawBackground(context, paint.background, { ...box, lineHeight }, rounded)
    context.font = font
    drawLines(context, lines, { ...box, lineHeight, paint, outlined, side })
    context.restore()

    const label = { texture, textureWidth, textureHeight, lineCount: lines.length, ...box, pixelRatio }
    this.textures.set(key, label)
    return label
  }

  private measureLines(lines: readonly string[], font: string) {
    this.measuring ??= this.surface.createCanvas().getContext('2d')!
    const context = this.measuring
    context.font = font
    return lines.map((line) => {
      const { width, actualBoundingBoxAscent, actualBoundingBoxDescent } = context.measureText(line)
      // A context that reports no extents, such as that of the tests, gives 0 here instead of
      // `undefined`.
      return { width, ascent: actualBoundingBoxAscent || 0, descent: actualBoundingBoxDescent || 0 }
    })
  }
}

/**
 * Filled anew with each use; its `w` is the height of the viewport.
 */
const viewport = new Vector4()

/** Of constant size on the screen, and hit where it shows: the library sees to neither. */
class LabelSprite extends Sprite {
  /**
   * The library calls this just before it draws the sprite, so the size fits the viewport and the
   * camera of that very drawing.
   */
  override onBeforeRender(renderer: WebGLRenderer, _scene: Scene, camera: Camera) {
    setLabelView(renderer.getViewport(viewport).w, camera)
  }

  /**
   * With the patched material, the size on the screen is not in the world matrix, and the library
   * would test the unscaled sprite. The matrix is enlarged for the test only. Whoever casts the
   * ray has to set `viewHeight` in the parameters for sprites.
   */
  override raycast(raycaster: Raycaster, hits: Intersection[]) {
    if (!materialDataOf(this.material).tavikScreenFacingAllProjections) {
      super.raycast(raycaster, hits)
      return
    }
    const place = this.matrixWorld.clone()
    const size = labelScaleIn(raycaster.params.Sprite.viewHeight, raycaster.camera)
    this.matrixWorld.scale(new Vector3(size, size, size))
    super.raycast(raycaster, hits)
    // Otherwise the label would grow with each further hit test, until its matrix is worked out
    // again.
    this.matrixWorld.copy(place)
  }
}

/**
 * Without `sizeAttenuation` the library keeps the size constant under a perspective camera only;
 * the patch is for labels that need it in all projections. The negative offset draws a
 * depth-tested label as if it were a little nearer, so that it does not flicker on a surface in
 * its own plane.
 */
function labelMaterial(map: Texture, options: LabelOptions): SpriteMaterial {
  const onScreen = options.screenSpace !== false
  const depthTest = options.depthTest === true
  const material = new SpriteMaterial({
    map,
    transparent: true,
    depthWrite: false,
    depthTest,
    sizeAttenuation: !onScreen,
    polygonOffset: depthTest,
    polygonOffsetFactor: depthTest ? -4 : 0,
    polygonOffsetUnits: depthTest ? -4 : 0,
  })
  if (onScreen && options.screenFacingAllProjections) {
    materialDataOf(material).tavikScreenFacingAllProjections = true
    installScreenSizeInAllProjections(material)
  }
  if (depthTest) installTextDepthBias(material, 'tavik-annotation-depth-bias-v1')
  return material
}

interface Size {
  width: number
  height: number
}

function drawBackground(
  context: CanvasRenderingContext2D,
  fill: string,
  { width, height, lineHeight }: Size & { lineHeight: number },
  rounded: boolean,
) {
  context.fillStyle = fill
  if (!rounded) return context.fillRect(0, 0, width, height)
  const [left, top, right, bottom] = [1, 1, width - 1, height - 1]
  // That of one line: a rounder corner would leave letters of the first and the last line without ground.
  const radius = Math.max(4, Math.min(width - 2, lineHeight + 4) / 2)
  context.beginPath()
  context.moveTo(left + radius, top)
  context.lineTo(right - radius, top)
  context.quadraticCurveTo(right, top, right, top + radius)
  context.lineTo(right, bottom - radius)
  context.quadraticCurveTo(right, bottom, right - radius, bottom)
  context.lineTo(left + radius, bottom)
  context.quadraticCurveTo(left, bottom, left, bottom - radius)
  context.lineTo(left, top + radius)
  context.quadraticCurveTo(left, top, left + radius, top)
  context.closePath()
  context.fill()
  context.strokeStyle = 'rgba(255,255,255,0.32)'
  context.lineWidth = 1
  context.stroke()
}

function drawLines(
  context: CanvasRenderingContext2D,
  lines: readonly string[],
  style: Size & { lineHeight: number; paint: LabelPaint; outlined: boolean; side: number },
) {
  const { width, lineHeight, paint, outlined, side } = style
  // The lines begin, end or have their middle below each other, as the whole text does at its point.
  const x = 5 + side * (width - 10)
  // In a box 110 wide, `x` is 5, 55 or 105 for the sides 0, 0.5 and 1, and the alignment makes
  // each line begin, centre or end there.
  context.textAlign = side === 0 ? 'left' : side === 1 ? 'right' : 'center'
  context.textBaseline = 'middle'
  // Pointed joins would stick out of sharp corners of letters as spikes.
  context.lineJoin = 'round'
  context.fillStyle = paint.text
  context.strokeStyle = paint.outline
  context.lineWidth = paint.outlineWidth
  for (const [index, line] of lines.entries()) {
    const y = 3 + lineHeight * (index + 0.5)
    // The outline goes first: painted after the letters, its inner half would cover them. Both
    // have the same greatest width, so that they are squeezed alike.
    if (outlined) context.strokeText(line, x, y, width - 10)
    context.fillText(line, x, y, width - 10)
  }
}

/** A label of constant size on screen keeps it inside a scaled block: the scale of its parents is taken out. */
export function fixScreenLabelScales(model: Object3D) {
  model.traverse((label) => {
    // World labels and other objects have no desired scale and are left alone. The result is
    // worked out from that value and not from the present scale, so a second call changes nothing
    // more.
    const wanted = dataOf(label).tavikScreenDesiredScale
    if (!wanted || !label.parent) return
    // The parents may have been moved or scaled since the last frame, so their matrices are
    // brought up to date first. In a block scaled by 2, a wanted 30 by 10 becomes 15 by 5.
    label.parent.updateWorldMatrix(true, false)
    parentScale.setFromMatrixScale(label.parent.matrixWorld).max(SMALLEST_SCALE)
    label.scale.fromArray(wanted).divide(parentScale)
    dataOf(label).tavikBaseLabelScale = label.scale.toArray()
    label.updateMatrixWorld(true)
  })
}

/**
 * Keeps the division from being one by zero where a parent is scaled flat.
 */
const SMALLEST_SCALE = new Vector3(1e-12, 1e-12, 1e-12)
const parentScale = new Vector3()
