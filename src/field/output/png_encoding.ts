/**
 * A picture as a file, and as the data address that the app takes. Packing millions of pixels takes long, so the browser does
 * it in between the page's other work.
 */
export async function encodePng(picture: HTMLCanvasElement): Promise<{ blob: Blob; dataUrl: string }> {
  const blob = await new Promise<Blob | null>((resolve) => picture.toBlob(resolve, 'image/png'))
  // A canvas that is too large gives none.
  if (blob?.type !== 'image/png') throw new Error('浏览器未生成有效PNG')
  const reader = new FileReader()
  const isRead = new Promise((resolve, reject) => {
    reader.onload = resolve
    reader.onerror = () => reject(reader.error)
  })
  reader.readAsDataURL(blob)
  await isRead
  return { blob, dataUrl: String(reader.result) }
}
