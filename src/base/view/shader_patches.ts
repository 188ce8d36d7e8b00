import {
  type Camera,
  Color,
  type ColorRepresentation,
  type Material,
  ShaderChunk,
  type WebGLProgramParametersWithUniforms,
} from 'three'
import { materialDataOf } from '../model/object_data.ts'

/** Every program change made here has a key; materials whose patches have the same key may share a program. */
export type PatchKey =
  | `tavik-two-sided-v8${'' | '-final-back-color'}${'' | '-sketch'}`
  | 'tavik-ground-v1'
  | 'tavik-annotation-depth-bias-v1'
  | 'tavik-planar-annotation-depth-bias-v1'
  | 'tavik-line-lift-v2'
  | 'tavik-behind-everything-v1'
  | 'tavik-screen-facing-all-projections-v1'

type PlatePatchKey = `${PatchKey | ''}|tavik-text-plate-${'black' | 'white'}`

type Program = Pick<WebGLProgramParametersWithUniforms, 'uniforms' | 'vertexShader' | 'fragmentShader'>

interface PatchHook {
  (program: Program): void
  patchKey?: PatchKey | PlatePatchKey
}

/** Graphics cards move corners by so much, in pixels. */
export const ROUNDED_PIXELS = '0.0625'

/** Texts win over the surface that they lie on: they are drawn nearer by this share of the distance. */
export const textDepthBias = 0.0005

/**
 * Where one of two equal faces fills a pixel and the other, divided differently, a part of it, their depths are taken up to half a
 * pixel apart.
 */
const MEASURED_APART = '0.5'
/** What 24 bits tell apart for certain, after the rounding of single precision. */
const SMALLEST_DEPTH_STEP = '1e-6'

/**
 * Must run before anything is drawn. Where a triangle covers a part of a pixel only, the library takes its depth in the middle,
 * beside the triangle: there the narrow side of a rail is metres nearer, and shows through the panel before it. `centroid` stays
 * within the part that is covered.
 */
export function measureDepthWithinTriangles() {
  for (const chunk of ['logdepthbuf_pars_vertex', 'logdepthbuf_pars_fragment'] as const) {
    ShaderChunk[chunk] = ShaderChunk[chunk].replace(
      'varying float vFragDepth',
      'centroid varying float vFragDepth',
    )
  }
  ShaderChunk.logdepthbuf_vertex = `
    vIsPerspective = float( isPerspectiveMatrix( projectionMatrix ) );
    vFragDepth = vIsPerspective == 0.0 ? 0.5 + 0.5 * gl_Position.z : 1.0 + gl_Position.w;`
  ShaderChunk.logdepthbuf_fragment = `
    gl_FragDepth = vIsPerspective == 0.0 ? vFragDepth : log2( vFragDepth ) * logDepthBufFC * 0.5;`
}

/** Of the distance from the eye, by which rounding on the graphics card may move a point: of a face, and of a line of few pixels. */
const ROUNDED_SHARE = '1e-6'
export const ROUNDED_SHARE_IN_LINES = '1e-5'

/**
 * Must run before anything is drawn. What lies in the plane of a cut is cut away whole, and not where rounding has it so. Nor does the
 * rim of a solid that ends there show: `centroid`, as above, or its place would be taken beside the triangle, beyond the plane.
 */
export function cutBesidePlanes() {
  for (const chunk of ['clipping_planes_pars_vertex', 'clipping_planes_pars_fragment'] as const)
    ShaderChunk[chunk] = ShaderChunk[chunk].replace('varying vec3', 'centroid varying vec3')
  ShaderChunk.clipping_planes_fragment = `
    #ifndef ROUNDED_SHARE
      #define ROUNDED_SHARE ${ROUNDED_SHARE}
    #endif
    ${ShaderChunk.clipping_planes_fragment.replaceAll(
      '> plane.w )',
      '> plane.w - ROUNDED_SHARE * length( vClipPosition ) )',
    )}`
}

/** Must run before anything is drawn. Where a picture is clear, the library shows what colour it has there, mostly black. */
export function layPicturesOnWhite() {
  ShaderChunk.map_fragment = ShaderChunk.map_fragment.replace(
    'diffuseColor *= sampledDiffuseColor;',
    `#ifdef OPAQUE
      sampledDiffuseColor.rgb = mix( vec3( 1.0 ), sampledDiffuseColor.rgb, sampledDiffuseColor.a );
    #endif
    diffuseColor *= sampledDiffuseColor;`,
  )
}

export function installPatch(
  material: Material,
  key: PatchKey | PlatePatchKey,
  patch: (program: Program) => void,
) {
  const hook: PatchHook = (program) => patch(program)
  hook.patchKey = key
  material.onBeforeCompile = hook
  material.customProgramCacheKey = () => key
  material.needsUpdate = true
}

/** The key of the patch that `installPatch` put on a material; null for an unchanged program or somebody else's hook. */
function patchKeyOf(material: Material): PatchKey | PlatePatchKey | null {
  return (material.onBeforeCompile as PatchHook).patchKey ?? null
}

/** A material's own `clone` loses the changes to its program. */
export function cloneMaterialKeepingPrograms<M extends Material>(material: M): M {
  const copy = material.clone()
  if (patchKeyOf(material)) {
    copy.onBeforeCompile = material.onBeforeCompile
    copy.customProgramCacheKey = material.customProgramCacheKey
  }
  return copy
}

/** By how much the depth of a face changes from one pixel to the next. */
const DEPTH_PER_PIXEL = `( vIsPerspective == 0.0
  ? fwidth( gl_FragCoord.z )
  : fwidth( gl_FragCoord.w ) / gl_FragCoord.w * logDepthBufFC * 0.5 / log( 2.0 ) )`

/** The most that the depths of two equal faces may differ by. */
const MOST_APART = `${SMALLEST_DEPTH_STEP} + ${MEASURED_APART} * ${DEPTH_PER_PIXEL}`

/**
 * Where the two sides of a sheet lie on each other, or two solids touch, the side towards the viewer is seen: the other one is
 * drawn deeper, by no more than their difference may be.
 */
const deeperBackFaces = `
  // Where back faces are drawn by themselves, the library calls them front faces.
  #ifdef FLIP_SIDED
    bool facesAway = true;
  #else
    bool facesAway = ! gl_FrontFacing;
  #endif
  if ( facesAway ) gl_FragDepth += ${MOST_APART};`

/**
 * What the user sketched on a wall is seen before it, and what is drawn on the sketch before both. The graphics card moves the
 * corners of the wall and those of the sketch a little: on a slanted wall that is more than the smallest lift.
 */
function liftSketch(program: Program) {
  program.vertexShader = program.vertexShader.replace(
    '#include <logdepthbuf_vertex>',
    `#include <logdepthbuf_vertex>
    vFragDepth -= vIsPerspective == 0.0 ? 0.0000005 : 0.00001 * gl_Position.w;`,
  )
  program.fragmentShader = program.fragmentShader.replace(
    '#include <logdepthbuf_fragment>',
    `#include <logdepthbuf_fragment>
    gl_FragDepth -= ${ROUNDED_PIXELS} * ${DEPTH_PER_PIXEL};`,
  )
}

/** For a face that all is seen before that lies in it, also other faces. */
export function installGround(material: Material) {
  installPatch(material, 'tavik-ground-v1', (program) => {
    program.fragmentShader = program.fragmentShader.replace(
      '#include <logdepthbuf_fragment>',
      `#include <logdepthbuf_fragment>
      gl_FragDepth += ${MOST_APART};`,
    )
  })
}

function installTwoSided(
  material: Material,
  kind: '' | '-final-back-color',
  change: Parameters<typeof installPatch>[2],
) {
  const { tavikIsSketch: isSketch } = materialDataOf(material)
  installPatch(material, `tavik-two-sided-v8${kind}${isSketch ? '-sketch' : ''}`, (program) => {
    if (isSketch) liftSketch(program)
    change(program)
  })
}

export function installDeeperBackFaces(material: Material) {
  installTwoSided(material, '', (program) => {
    program.fragmentShader = program.fragmentShader.replace(
      '#include <opaque_fragment>',
      `#include <opaque_fragment>${deeperBackFaces}`,
    )
  })
}

/** 1 while a view is drawn that cuts solids open without a section plane: their insides are no turned faces. */
export const isCutOpen = { value: 0 }

/** Back faces show one flat colour, whatever the light. Not those of what is seen through, which would tint everything behind. */
export function installBackFaceColor(material: Material, color: ColorRepresentation) {
  const backColor = { value: new Color(color) }
  installTwoSided(material, '-final-back-color', (program) => {
    Object.assign(program.uniforms, { tavikBackColor: backColor, tavikIsCutOpen: isCutOpen })
    program.fragmentShader = `uniform vec3 tavikBackColor;\nuniform float tavikIsCutOpen;\n${program.fragmentShader.replace(
      '#include <opaque_fragment>',
      `#include <opaque_fragment>${deeperBackFaces}
      #if defined( OPAQUE ) && ! defined( USE_TRANSMISSION )
        if ( facesAway && tavikIsCutOpen == 0.0 ) gl_FragColor.rgb = tavikBackColor;
      #endif`,
    )}`
  })
}

export const hasBackFaceColor = (material: Material) =>
  patchKeyOf(material)?.startsWith('tavik-two-sided-v8-final-back-color') === true

/**
 * Pulls a text towards the viewer. A parallel view takes the depth from z; a perspective one, with the renderer's
 * logarithmic depth buffer, from w alone.
 */
export function installTextDepthBias(
  material: Material,
  key: 'tavik-annotation-depth-bias-v1' | 'tavik-planar-annotation-depth-bias-v1',
) {
  installPatch(material, key, (program) => {
    program.vertexShader = program.vertexShader.replace(
      '#include <logdepthbuf_vertex>',
      `gl_Position.z -= ${textDepthBias} * gl_Position.w;
      #include <logdepthbuf_vertex>
      vFragDepth -= vIsPerspective * ${textDepthBias} * gl_Position.w;`,
    )
  })
}

/** The material shows only where nothing solid is drawn, also where it stands before it. */
export function installBehindEverything(material: Material) {
  installPatch(material, 'tavik-behind-everything-v1', (program) => {
    program.fragmentShader = program.fragmentShader.replace(
      '#include <logdepthbuf_fragment>',
      'gl_FragDepth = 1.0;',
    )
  })
}

export const isBehindEverything = (material: Material) =>
  patchKeyOf(material) === 'tavik-behind-everything-v1'

/** Height on the screen, in CSS pixels, of a label that is scaled to 1. */
export const labelPixels = 1000

/** What a label must be scaled by to have that height through every lens and in a view of any height. */
export function labelScaleIn(viewHeight: number, { projectionMatrix }: Camera): number {
  return (2 * labelPixels) / (viewHeight * Math.abs(projectionMatrix.elements[5]!))
}

/** In the view that is being drawn; one for all labels. */
export const labelScale = { value: 1 }

/** Must run just before a label is drawn whose material has its size on the screen. */
export function setLabelView(viewHeight: number, camera: Camera) {
  labelScale.value = labelScaleIn(viewHeight, camera)
}

/** A sprite without size attenuation still grows with the lens and the view, and in parallel views with the zoom. This one does not. */
export function installScreenSizeInAllProjections(material: Material) {
  const perspectiveScaling = 'if ( isPerspective ) scale *= - mvPosition.z;'
  installPatch(material, 'tavik-screen-facing-all-projections-v1', (program) => {
    program.uniforms.tavikLabelScale = labelScale
    program.vertexShader = `uniform float tavikLabelScale;\n${program.vertexShader.replace(
      perspectiveScaling,
      `${perspectiveScaling}\nscale *= tavikLabelScale;`,
    )}`
  })
}

/** The colour of the letters on a plate; null for a material without one. */
export function plateLettersOf(material: Material): 'black' | 'white' | null {
  const [, letters = null] = patchKeyOf(material)?.match(/text-plate-(black|white)$/) ?? []
  return letters as 'black' | 'white' | null
}

/**
 * A text that is nothing but letters stands on a plate in the material's colour: thin strokes alone are lost in the sun,
 * whatever their colour. Keeps what the program does already.
 */
export function installTextPlate(material: Material, letters: 'black' | 'white') {
  const formerPatch = material.onBeforeCompile as PatchHook
  const formerKey = (patchKeyOf(material) ?? '') as PatchKey | ''
  installPatch(material, `${formerKey}|tavik-text-plate-${letters}`, (program) => {
    formerPatch(program)
    program.fragmentShader = program.fragmentShader.replace(
      '#include <map_fragment>',
      `#ifdef USE_MAP
        diffuseColor.rgb = mix( diffuseColor.rgb, vec3( ${letters === 'white' ? '1.0' : '0.0'} ), texture2D( map, vMapUv ).a );
      #endif`,
    )
  })
}
