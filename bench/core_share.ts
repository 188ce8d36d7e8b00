import { type Profiler, Session } from 'node:inspector/promises'

/**
 * The share of the time that `work` spends outside the reading core, that is neither in its compiled code nor in the
 * script around it. Cleaning up memory counts as outside.
 */
export async function shareOutsideCore(work: () => Promise<unknown>): Promise<number> {
  const session = new Session()
  session.connect()
  try {
    await session.post('Profiler.enable')
    await session.post('Profiler.setSamplingInterval', { interval: 200 })
    await session.post('Profiler.start')
    await work()
    const { profile } = await session.post('Profiler.stop')
    return countOutside(profile.nodes)
  } finally {
    session.disconnect()
  }
}

function countOutside(nodes: Profiler.ProfileNode[]): number {
  // Optimised functions may come without their script's address, so it is looked up. The core makes functions at run
  // time, and only these have none at all.
  const addresses = new Map(nodes.map(({ callFrame }) => [callFrame.scriptId, '']))
  for (const { scriptId, url } of nodes.map(({ callFrame }) => callFrame))
    if (url) addresses.set(scriptId, url)
  const isCore = ({ scriptId, functionName }: Profiler.ProfileNode['callFrame']) =>
    functionName !== '(garbage collector)' && /^$|^wasm:|rhino3dm/.test(addresses.get(scriptId)!)

  let core = 0
  let outside = 0
  for (const { callFrame, hitCount = 0 } of nodes) {
    if (['(idle)', '(program)', '(root)'].includes(callFrame.functionName)) continue
    if (isCore(callFrame)) core += hitCount
    else outside += hitCount
  }
  return outside / (core + outside)
}
