/** What pictures of the model say about the maker, the file and the place. */

const makerTitle = 'Tavik老师'
const makerTagline = '为 Rhino（犀牛）用户打造'
const makerAccount = 'Tavik3DM'

export const siteWatermark = `${makerTitle} · ${makerTagline}【微信号：${makerAccount}】`
export const siteFooterTitle = `${makerTitle} · Tavik3DM现场定位截图`
export const viewLostText = '三维画面已中断，请重新载入页面'

export const captureWatermark = `${makerTitle} · Tavik3DM看图 · 微信 ${makerAccount}`

const unnamedModel = '3DM模型'
const longestModelName = 60

/** Goes with a picture to the album or to whoever gets it. */
export function pictureTitle(modelName = unnamedModel, componentName = '现场问题'): string {
  return `${modelName} · ${componentName}`
}

export function downloadFileName(prefix: string, modelName = unnamedModel, time = Date.now()): string {
  const plainName = modelName
    .replace(/\.3dm$/i, '')
    .replace(/[\\/:*?"<>|]+/g, '-')
    .slice(0, longestModelName)
  return `${prefix}_${plainName || unnamedModel}_${time}.png`
}
