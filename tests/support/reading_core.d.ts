/** What the makers of test files use of the reading core: it declares its types for a global script only. */
declare module 'rhino3dm/rhino3dm.module.js' {
  // The core's own declarations lag behind its members, so the makers work without them.
  // biome-ignore lint/suspicious/noExplicitAny: see above
  export type RhinoModule = any
  // biome-ignore lint/suspicious/noExplicitAny: see above
  export type File3dm = any
  export default function rhino3dm(config?: object): Promise<RhinoModule>
}
