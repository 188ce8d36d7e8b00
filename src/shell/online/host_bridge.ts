import { callHost } from '../../base/host/host_call.ts'
import { parseServiceRecord, type ServiceRecord } from '../core/service_records.ts'

const notConfigured = {
  ok: false,
  code: 'not_configured',
  configured: false,
  message: '通知服务待配置',
} as const
const queued = { ok: true, code: 'queued', message: '请求已提交' } as const
const serviceError = { ok: false, code: 'service_error', message: '在线通知服务暂时不可用' } as const

/**
 * Asks the host app for something online; the page itself contacts nobody. Never throws. An empty answer means that the
 * result follows later as a window event.
 */
export function callOnlineService(method: string, ...args: readonly unknown[]): ServiceRecord {
  const call = callHost(method, args)
  if (call.outcome === 'missing') return notConfigured
  if (call.outcome === 'failed') {
    console.error(`原生在线服务接口 ${method} 调用失败`, call.error)
    return serviceError
  }
  const isEmpty = call.answer === undefined || call.answer === null || call.answer === ''
  return isEmpty ? queued : parseServiceRecord(call.answer)
}
