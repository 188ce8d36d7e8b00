import { type Material, Vector4, type WebGLRenderer } from 'three'
import { installPatch, ROUNDED_PIXELS } from './shader_patches.ts'

/**
 * How lines, edges and dimensions win over the face that they lie in, and not over a thin sheet before them. The middle of a pixel
 * lies beside the line, where a slanted face is nearer or farther than the line is. So each line knows the faces in which it lies,
 * and takes their depth there, lifted by no more than rounding may have moved it.
 */

/** Of the distance: what the depth buffer tells apart for certain, and as much again. In parallel views, of the depth of the scene. */
export const SMALLEST_LIFT = '( vIsPerspective == 0.0 ? 0.000001 : 0.00002 * gl_Position.w )'

/** A face that comes nearer by more than so much, for each step to the side, counts as seen edge-on. */
const STEEPEST_RISE = '8.0'

/** Has the library write the shader's own `depth`. */
export const writeDepth = `
#define vFragDepth depth
#include <logdepthbuf_fragment>
`

/** For programs that have the camera's `projectionMatrix`. */
export const faceRises = `
// A direction from two numbers: the octahedron around the origin, folded out into a square.
vec3 unfolded( vec2 folded ) {
  vec3 direction = vec3( folded, 1.0 - abs( folded.x ) - abs( folded.y ) );
  if ( direction.z < 0.0 ) {
    direction.xy = ( 1.0 - abs( folded.yx ) ) * vec2( folded.x < 0.0 ? - 1.0 : 1.0, folded.y < 0.0 ? - 1.0 : 1.0 );
  }
  return direction;
}

vec3 towardsEye( vec3 viewPoint ) {
  return isPerspectiveMatrix( projectionMatrix ) ? normalize( - viewPoint ) : vec3( 0.0, 0.0, 1.0 );
}

// By how much a face comes nearer, for a step right and for a step up across half of the view; of any length is the direction across
// it. To be divided by gl_FragCoord.w: along a long line only the rise at a distance of 1 changes evenly.
vec2 riseOf( vec3 face, vec3 toEye ) {
  float facing = dot( face, toEye );
  if ( length( face.xy ) > ${STEEPEST_RISE} * abs( facing ) ) return vec2( 0.0 );
  float nearer = isPerspectiveMatrix( projectionMatrix ) ? toEye.z : - 0.5 * projectionMatrix[ 2 ][ 2 ];
  return - nearer / facing * face.xy / vec2( projectionMatrix[ 0 ][ 0 ], projectionMatrix[ 1 ][ 1 ] );
}
`

/** Of what is being drawn into, in its pixels. */
const lineView = { value: new Vector4() }

/** Must run just before a view is drawn. */
export const setLineView = (renderer: WebGLRenderer) => renderer.getCurrentViewport(lineView.value)

/** For the lines that the graphics card draws, one pixel wide. Their geometry may name their faces (`line_faces.ts`). */
export function installLineLift(material: Material) {
  installPatch(material, 'tavik-line-lift-v2', (program) => {
    program.uniforms.lineView = lineView
    program.vertexShader = program.vertexShader
      .replace(
        'void main() {',
        `${faceRises}
        attribute vec2 lineFace;
        varying vec4 vPlace;
        varying vec2 vRise;
        void main() {`,
      )
      .replace(
        '#include <logdepthbuf_vertex>',
        `#include <logdepthbuf_vertex>
        vPlace = vec4( gl_Position.xy, vFragDepth - ${SMALLEST_LIFT}, gl_Position.w );
        vRise = riseOf( normalMatrix * unfolded( lineFace ), towardsEye( mvPosition.xyz ) );`,
      )
    program.fragmentShader = program.fragmentShader
      .replace(
        'void main() {',
        `uniform vec4 lineView;
        varying vec4 vPlace;
        varying vec2 vRise;
        void main() {`,
      )
      .replace(
        '#include <logdepthbuf_fragment>',
        `vec2 beside = 2.0 * ( gl_FragCoord.xy - lineView.xy ) / lineView.zw - 1.0 - vPlace.xy / vPlace.w;
        float rounded = ${ROUNDED_PIXELS} * length( vRise * 2.0 / lineView.zw );
        float depth = vPlace.z - ( dot( vRise, beside ) + rounded ) / gl_FragCoord.w;
        ${writeDepth}`,
      )
  })
}
