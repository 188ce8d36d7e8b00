/** By the number of decimals. Making a format costs more than using it. */
const formats = [0, 1, 2].map(
  (maximumFractionDigits) => new Intl.NumberFormat('zh-CN', { maximumFractionDigits }),
)

/** Lengths and areas: the larger the number, the fewer decimals. */
export function formatMeasurementNumber(value: number): string {
  const size = Math.abs(value)
  const decimals = size >= 10_000 ? 0 : size >= 100 ? 1 : 2
  // A tiny negative value would be printed as "-0".
  const rounded = Number(value.toFixed(decimals)) || 0
  return formats[decimals]!.format(rounded)
}
