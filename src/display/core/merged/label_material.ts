import { ShaderMaterial, type Texture } from 'three'
import { labelScale, textDepthBias } from '../../../base/view/shader_patches.ts'

/** So many textures fit into one call on every phone, with two to spare. */
export const mostPages = 14

/** A label keeps its size in the model, or that on the screen: as the projection has it, or the same through every lens. */
export const sizing = { inModel: 0, onScreen: 1, throughEveryLens: 2 } as const

/**
 * Draws many labels at once, each as its own material would (`label_quads.ts` writes its vertices). A vertex stands at `position`
 * and from there by `corner` on the plane of the screen.
 */
interface LabelMaterial extends ShaderMaterial {
  uniforms: {
    /** Those of the labels that are drawn. */
    pages: { value: readonly Texture[] }
    labelScale: typeof labelScale
  }
}

function createLabelMaterial(depthTest: boolean): LabelMaterial {
  return new ShaderMaterial({
    uniforms: { pages: { value: [] }, labelScale },
    defines: { DEPTH_BIAS: depthTest ? textDepthBias : '0.0' },
    vertexShader,
    fragmentShader,
    transparent: true,
    depthTest,
    depthWrite: false,
    toneMapped: false,
  }) as unknown as LabelMaterial
}

const vertexShader = `
#include <common>
#include <logdepthbuf_pars_vertex>

uniform float labelScale;
attribute vec2 corner;
attribute vec2 place;
attribute vec4 tint;
attribute vec3 look;
varying vec2 vPlace;
varying vec4 vTint;
varying vec2 vLook;

void main() {
  vPlace = place;
  vTint = tint;
  vLook = look.yz;
  vec4 mvPosition = modelViewMatrix * vec4( position, 1.0 );
  float size = 1.0;
  if ( look.x > 0.5 && isPerspectiveMatrix( projectionMatrix ) ) size *= - mvPosition.z;
  if ( look.x > 1.5 ) size *= labelScale;
  mvPosition.xy += corner * size;
  gl_Position = projectionMatrix * mvPosition;
  gl_Position.z -= DEPTH_BIAS * gl_Position.w;
  #include <logdepthbuf_vertex>
  vFragDepth -= vIsPerspective * DEPTH_BIAS * gl_Position.w;
}`

/** Textures in a list can be reached by constant numbers only. */
const choosePage = Array.from(
  { length: mostPages },
  (_, page) => `if ( vLook.x < ${page}.5 ) return averageOf( pages[ ${page} ], right, up );`,
).join('\n  ')

const fragmentShader = `
#include <common>
#include <logdepthbuf_pars_fragment>

uniform sampler2D pages[ ${mostPages} ];
varying vec2 vPlace;
varying vec4 vTint;
varying vec2 vLook;

// Pictures have up to five times as many pixels as the screen shows of them: one look for each would lose whole strokes.
vec4 averageOf( sampler2D page, vec2 right, vec2 up ) {
  // Pictures stand two pixels from each other.
  vec2 most = 1.5 / vec2( textureSize( page, 0 ) );
  right = clamp( right, - most, most );
  up = clamp( up, - most, most );
  vec4 sum = vec4( 0.0 );
  for ( int look = 0; look < 4; look ++ ) {
    vec2 away = ( look < 2 ? right : - right ) + ( look % 2 == 0 ? up : - up );
    vec4 color = texture2D( page, vPlace + away );
    sum += vec4( color.rgb * color.a, color.a );
  }
  return vec4( sum.rgb / max( sum.a, 0.0001 ), sum.a / 4.0 );
}

vec4 pictureColor() {
  vec2 right = dFdx( vPlace ) / 4.0;
  vec2 up = dFdy( vPlace ) / 4.0;
  ${choosePage}
  return vec4( 0.0 );
}

void main() {
  #include <logdepthbuf_fragment>
  vec4 picture = pictureColor();
  // Letters on a plate in the label's colour: the picture says only where they are.
  gl_FragColor = vLook.y < 0.0 ? vTint * picture : vec4( mix( vTint.rgb, vec3( vLook.y ), picture.a ), vTint.a );
  #include <colorspace_fragment>
}`
/** For all labels: a program that no material uses any more would have to be made again. */
export const labelMaterials = {
  behindNothing: createLabelMaterial(false),
  amongObjects: createLabelMaterial(true),
}
