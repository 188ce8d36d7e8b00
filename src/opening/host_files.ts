import { callHost, hostMessage } from '../base/host/host_call.ts'
import { isRecord } from '../base/storage/stored_values.ts'
import type { HostAnswer } from './records.ts'

/**
 * Calls a method of the host app that deals with files or memory. Answers come as JSON text or as records; outside the app
 * and after a failure the answer says so with `ok` false.
 */
export function callNativeJson(method: string, ...args: unknown[]): HostAnswer {
  const result = callHost(method, args)
  if (result.outcome === 'missing') {
    return { ok: false, code: 'unavailable', message: '最近文件仅在安卓安装版中可用' }
  }
  try {
    if (result.outcome === 'failed') throw result.error
    const answer = typeof result.answer === 'string' ? JSON.parse(result.answer) : result.answer
    return isRecord(answer) ? { ...answer, message: hostMessage(answer['message']) } : (answer ?? {})
  } catch (error) {
    console.error(`原生接口 ${method} 调用失败`, error)
    return { ok: false, code: 'bridge_error', message: '最近文件功能暂时不可用' }
  }
}
