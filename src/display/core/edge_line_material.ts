import { type Color, type DataTexture, DoubleSide, ShaderMaterial, Vector2 } from 'three'
import { faceRises, SMALLEST_LIFT, writeDepth } from '../../base/view/line_lift.ts'
import { ROUNDED_PIXELS, ROUNDED_SHARE_IN_LINES } from '../../base/view/shader_patches.ts'

/**
 * Draws lines of a width in screen pixels from a table of their ends (`edge_line_table.ts`). The vertices come without data
 * of their own: each finds its line by its number. That takes a quarter of the memory of ready-made strips, and a fraction
 * of the time of instanced ones, which graphics cards draw one by one.
 */
export interface EdgeLineMaterial extends ShaderMaterial {
  uniforms: {
    lineTable: { value: DataTexture | null }
    resolution: { value: Vector2 }
    color: { value: Color }
    rimColor: { value: Color }
    opacity: { value: number }
    width: { value: number }
    pixelSize: { value: number }
    wholePixels: { value: boolean }
  }
}

export interface EdgeLineStyle {
  readonly color: Color
  /** Of the two sides of the line. Light beside dark shows on every ground. */
  readonly rimColor?: Color
  readonly opacity: number
  /** In CSS pixels. */
  readonly width: number
  /** Nothing hides them. */
  readonly onTop?: boolean
  /** For lines that are wider than they are here: in a picture a CSS pixel has many. */
  readonly closesCorners?: boolean
}

export function createEdgeLineMaterial({
  color,
  rimColor = color,
  opacity,
  width,
  onTop,
  closesCorners,
}: EdgeLineStyle): EdgeLineMaterial {
  return new ShaderMaterial({
    uniforms: {
      lineTable: { value: null },
      resolution: { value: new Vector2(1, 1) },
      color: { value: color },
      rimColor: { value: rimColor },
      opacity: { value: opacity },
      width: { value: width },
      // In CSS pixels, of what is drawn into.
      pixelSize: { value: 1 },
      // Without smoothing, equal lines would differ by a pixel.
      wholePixels: { value: false },
    },
    defines: { ROUNDED_SHARE: ROUNDED_SHARE_IN_LINES, ...(closesCorners && { CLOSES_CORNERS: '' }) },
    vertexShader,
    fragmentShader,
    clipping: true,
    transparent: true,
    depthTest: !onTop,
    depthWrite: false,
    side: DoubleSide,
    forceSinglePass: true,
  }) as unknown as EdgeLineMaterial
}

/** Entries in a row of the table. */
export const TABLE_WIDTH = 1024

/** Stands in the place of a normal where no second face meets the line. */
export const NO_FACE = 0x80008000

/** A bit of the first normal: the line shows wherever its faces turn. */
export const SHOWS_ALWAYS = 1

/** The widest line whose corners look closed without longer ends, in pixels. */
const WIDEST_PLAIN_LINE = '2.5'

/** A face counts as seen edge-on below this cosine; the normals are stored in steps of 0.00006. */
const EDGE_ON_COSINE = '0.0001'

/** Unlike that of faces, the depth is taken in the middle of a pixel: there it is that of the face which fills the pixel. */
const depthVaryings = `
varying float vFragDepth;
varying float vIsPerspective;
// Of its two ends. What is drawn beyond them must not stick out of the surface that hides them.
varying float vNearestEnd;
// From −1 on one side of the line to 1 on the other, divided by gl_FragCoord.w: only so it changes evenly on the screen.
varying float vBeside;
// How much nearer the two faces of the line are at 1 than in its middle.
varying vec2 vRises;
// By which share of that they may be nearer than they should.
varying float vRounded;
varying float vIsValley;
`

const vertexShader = `
#include <common>
#include <clipping_planes_pars_vertex>
${depthVaryings}

${faceRises}
uniform highp usampler2D lineTable;
uniform vec2 resolution;
uniform float width;
uniform float pixelSize;
uniform bool wholePixels;

uvec4 tableEntry( int number ) {
  return texelFetch( lineTable, ivec2( number % ${TABLE_WIDTH}, number / ${TABLE_WIDTH} ), 0 );
}

vec3 normalFrom( uint packedNormal ) {
  return normalize( normalMatrix * unfolded( unpackSnorm2x16( packedNormal ) ) );
}

// The lines of an outline show only where one of their two faces turns away from the viewer.
bool isShown( uint faceA, uint faceB, vec3 viewPoint ) {
  if ( ( faceA & ${SHOWS_ALWAYS}u ) != 0u || faceB == ${NO_FACE}u ) return true;
  vec3 toEye = towardsEye( viewPoint );
  float sideA = dot( normalFrom( faceA ), toEye );
  float sideB = dot( normalFrom( faceB ), toEye );
  bool edgeOnA = abs( sideA ) <= ${EDGE_ON_COSINE};
  bool edgeOnB = abs( sideB ) <= ${EDGE_ON_COSINE};
  return edgeOnA != edgeOnB || ( ! edgeOnA && sideA * sideB < 0.0 );
}

// How much nearer the faces of the line are a step beside it.
vec2 risesBeside( uint faceA, uint faceB, vec3 toEye, vec2 aside, vec3 along ) {
  faceA &= ~ ${SHOWS_ALWAYS}u;
  vIsValley = 1.0;
  if ( faceA == ${NO_FACE}u ) return vec2( 0.0 );
  vec3 a = normalFrom( faceA );
  float riseA = dot( riseOf( a, toEye ), aside );
  if ( faceB == ${NO_FACE}u ) return vec2( riseA );
  vec3 b = normalFrom( faceB );
  float riseB = dot( riseOf( b, toEye ), aside );
  float facingA = dot( a, toEye );
  if ( facingA * dot( b, toEye ) < 0.0 ) return vec2( facingA > 0.0 ? riseA : riseB );
  bool isRidge = ( dot( cross( a, b ), along ) > 0.0 ) == ( facingA > 0.0 );
  vIsValley = isRidge ? 0.0 : 1.0;
  return vec2( riseA, riseB );
}

void main() {
  int line = gl_VertexID / 4;
  uvec4 entryA = tableEntry( line * 2 );
  uvec4 entryB = tableEntry( line * 2 + 1 );
  vec4 start = modelViewMatrix * vec4( uintBitsToFloat( entryA.xyz ), 1.0 );
  vec4 end = modelViewMatrix * vec4( uintBitsToFloat( entryB.xyz ), 1.0 );

  float near = isOrthographic ? - 1e30 : projectionMatrix[ 3 ][ 2 ] / ( projectionMatrix[ 2 ][ 2 ] - 1.0 );
  bool startBehind = start.z > - near;
  bool endBehind = end.z > - near;
  if ( ( startBehind && endBehind ) || ! isShown( entryA.w, entryB.w, start.xyz ) ) {
    gl_Position = vec4( 2.0, 2.0, 2.0, 1.0 );
    return;
  }
  // What lies behind the camera would come out mirrored.
  if ( startBehind ) start = mix( end, start, ( - near - end.z ) / ( start.z - end.z ) );
  if ( endBehind ) end = mix( start, end, ( - near - start.z ) / ( end.z - start.z ) );

  vec4 clipStart = projectionMatrix * start;
  vec4 clipEnd = projectionMatrix * end;
  vec2 along = ( clipEnd.xy / clipEnd.w - clipStart.xy / clipStart.w ) * resolution;
  float span = length( along );
  along = span == 0.0 ? vec2( 1.0, 0.0 ) : along / span;

  bool atEnd = ( gl_VertexID & 2 ) != 0;
  vec4 mvPosition = atEnd ? end : start;
  vec4 here = atEnd ? clipEnd : clipStart;
  vec4 there = atEnd ? clipStart : clipEnd;
  float pixels = width / pixelSize;
  if ( wholePixels ) pixels = max( 1.0, floor( pixels + 0.5 ) );
  float drawnWidth = pixels * pixelSize;
  float longer = pixels > ${WIDEST_PLAIN_LINE} ? drawnWidth : 0.0;
  #ifdef CLOSES_CORNERS
    longer = drawnWidth;
  #endif
  // Along the line itself: an end that only moves on the screen would keep its depth, and tilt the line into the surface.
  float share = min( longer / max( span, 1e-6 ), 0.5 );
  gl_Position = here + ( here - there ) * share * here.w / max( there.w + share * ( there.w - here.w ), 0.1 * there.w );
  vec2 offset = vec2( - along.y, along.x ) * ( ( gl_VertexID & 1 ) != 0 ? 1.0 : - 1.0 );
  vec2 aside = offset * drawnWidth / resolution;
  gl_Position.xy += aside * gl_Position.w;
  #include <logdepthbuf_vertex>
  vFragDepth -= ${SMALLEST_LIFT};
  vNearestEnd = vIsPerspective == 0.0
    ? 0.5 + 0.5 * min( clipStart.z, clipEnd.z )
    : 1.0 + min( clipStart.w, clipEnd.w );
  vNearestEnd -= ${SMALLEST_LIFT};
  float side = ( gl_VertexID & 1 ) != 0 ? 1.0 : - 1.0;
  vBeside = side * gl_Position.w;
  vRises = risesBeside( entryA.w, entryB.w, towardsEye( mvPosition.xyz ), side * aside, end.xyz - start.xyz );
  vRounded = ${ROUNDED_PIXELS} * 2.0 / pixels;
  #include <clipping_planes_vertex>
}`

const fragmentShader = `
#include <common>
#include <clipping_planes_pars_fragment>
${depthVaryings}
uniform float logDepthBufFC;

uniform vec3 color;
uniform vec3 rimColor;
uniform float opacity;

void main() {
  #include <clipping_planes_fragment>
  vec2 rises = vRises * vBeside + abs( vRises ) * vRounded / gl_FragCoord.w;
  float rise = vIsValley > 0.5 ? max( rises.x, rises.y ) : min( rises.x, rises.y );
  float depth = max( vFragDepth, vNearestEnd ) - rise;
  ${writeDepth}
  gl_FragColor = vec4( abs( vBeside * gl_FragCoord.w ) < 0.5 ? color : rimColor, opacity );
  #include <colorspace_fragment>
}`
