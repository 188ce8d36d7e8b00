/**
 * Gives the Chinese word for a family of objects, and 物件 for one not listed.
 */
const familyWords: Readonly<Record<string, string>> = {
  curve: '曲线',
  surface: '曲面',
  mesh: '网格',
  block: '图块',
}

export function joinFamilyWord(family: string): string {
  return familyWords[family] ?? '物件'
}
