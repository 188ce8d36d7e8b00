/** 32-bit FNV-1a over the UTF-16 units of a text, in base 36. Keys in users' storage are made with it. */
export function textHash(text: string): string {
  let value = 2166136261
  for (let i = 0; i < text.length; i++) value = Math.imul(value ^ text.charCodeAt(i), 16777619) >>> 0
  return value.toString(36)
}
