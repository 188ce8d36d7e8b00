import {
  type Camera,
  Color,
  type ColorRepresentation,
  type Material,
  type WebGLProgramParametersWithUniforms,
} from 'three'

/** Every program change made here has a key; materials whose patches have the same key may share a program. */
export type PatchKey =
  | 'tavik-two-sided-v5-final-back-color'
  | 'tavik-annotation-depth-bias-v1'
  | 'tavik-planar-annotation-depth-bias-v1'
  | 'tavik-grid-depth-bias-v1'
  | 'tavik-screen-facing-all-projections-v1'

type PlatePatchKey = `${PatchKey | ''}|tavik-text-plate-${'black' | 'white'}`

type Program = Pick<WebGLProgramParametersWithUniforms, 'uniforms' | 'vertexShader' | 'fragmentShader'>

interface PatchHook {
  (program: Program): void
  patchKey?: PatchKey | PlatePatchKey
}

/**
 * Where the two sides of a thin sheet lie on each other, or the triangles of a bent one reach through each other, the front one is
 * seen. From any distance this is about a quarter of a pixel: with more, what stands behind a back face would show through it.
 */
const BACK_DEPTH_BIAS = '2e-5'

/** Shares of the distance: texts win over the surface they lie on, and what is drawn on the ground wins over its grid. */
const TOWARDS_VIEWER = {
  'tavik-annotation-depth-bias-v1': 0.0005,
  'tavik-planar-annotation-depth-bias-v1': 0.0005,
  'tavik-grid-depth-bias-v1': -0.002,
}

function installPatch(material: Material, key: PatchKey | PlatePatchKey, patch: (program: Program) => void) {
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

/** Back faces show one flat colour, whatever the light. */
export function installBackFaceColor(material: Material, color: ColorRepresentation) {
  const backColor = { value: new Color(color) }
  installPatch(material, 'tavik-two-sided-v5-final-back-color', (program) => {
    program.uniforms.tavikBackColor = backColor
    program.fragmentShader = `uniform vec3 tavikBackColor;\n${program.fragmentShader.replace(
      '#include <opaque_fragment>',
      `#include <opaque_fragment>
      if ( ! gl_FrontFacing ) {
        gl_FragColor.rgb = tavikBackColor;
        #ifdef USE_LOGARITHMIC_DEPTH_BUFFER
          gl_FragDepth += ${BACK_DEPTH_BIAS};
        #endif
      }`,
    )}`
  })
}

/**
 * Draws a material nearer or farther than it is. A parallel view takes the depth from z; a perspective one, with the
 * renderer's logarithmic depth buffer, from w alone.
 */
export function installDepthBias(material: Material, key: keyof typeof TOWARDS_VIEWER) {
  const bias = TOWARDS_VIEWER[key]
  installPatch(material, key, (program) => {
    program.vertexShader = program.vertexShader.replace(
      '#include <logdepthbuf_vertex>',
      `gl_Position.z -= ${bias} * gl_Position.w;
      #include <logdepthbuf_vertex>
      #ifdef USE_LOGARITHMIC_DEPTH_BUFFER
        vFragDepth -= ${bias} * gl_Position.w;
      #endif`,
    )
  })
}

/** Height on the screen, in CSS pixels, of a label that is scaled to 1. */
const labelPixels = 1000

/** What a label must be scaled by to have that height through every lens and in a view of any height. */
export function labelScaleIn(viewHeight: number, { projectionMatrix }: Camera): number {
  return (2 * labelPixels) / (viewHeight * Math.abs(projectionMatrix.elements[5]!))
}

/** In the view that is being drawn; one for all labels. */
const labelScale = { value: 1 }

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
