/** What the graphics card lets one program hold, as the renderer names it. */
export interface ProgramRoom {
  /** Pictures. */
  readonly maxTextures: number
  /** Values of four numbers that the corners of a triangle hand to its pixels. */
  readonly maxVaryings: number
  /** Values of four numbers that are the same for all pixels. */
  readonly maxFragmentUniforms: number
}

/** What a material with pictures, cuts and surroundings takes for itself. */
const ofMaterial = { textures: 8, varyings: 9, uniforms: 72 }
/** At most, of the values that are the same for all pixels: a spot light and its shadow. */
const uniformsPerLight = 7
const uniformsPerShadow = 7
/** Each pixel asks every light: with more, a phone takes seconds for its first frame, and tenths for each. */
const mostLights = 24

/**
 * How many lights and shadows fit into the program of every material. With one too many it fails, and the whole model is missing.
 * Phones have room for a handful of shadows.
 */
export function roomForLights({ maxTextures, maxVaryings, maxFragmentUniforms }: ProgramRoom) {
  const shadows = Math.max(
    0,
    Math.min(maxTextures - ofMaterial.textures, maxVaryings - ofMaterial.varyings, mostLights),
  )
  const uniforms = maxFragmentUniforms - ofMaterial.uniforms - shadows * uniformsPerShadow
  return { lights: Math.min(mostLights, Math.floor(uniforms / uniformsPerLight)), shadows }
}
