/** Dates of snapshots as people on site write them, in the phone's own time. */

const fullFormat = new Intl.DateTimeFormat('zh-CN', {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  hourCycle: 'h23',
})
const shortFormat = new Intl.DateTimeFormat('zh-CN', {
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
})

export function formatSnapshotTime(savedAt: string): string {
  const time = Date.parse(savedAt)
  return Number.isNaN(time) ? '时间未知' : fullFormat.format(time)
}

export function defaultSnapshotName(savedAt: string): string {
  const time = Date.parse(savedAt)
  return Number.isNaN(time) ? '查看快照' : `查看快照 ${shortFormat.format(time)}`
}
