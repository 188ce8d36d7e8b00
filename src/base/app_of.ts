/**
 * What the modules of a folder are handed: the services of the folder itself and of those below it, and the session state, of which
 * the folder's own slice is there to be written and the others to be read.
 */
export type AppOf<Services, States, Own extends keyof States> = Services & {
  readonly session: {
    readonly [Slice in keyof States]: Slice extends Own ? States[Slice] : ReadOnlyState<States[Slice]>
  }
}

/** What a module returns: services of its folder, and what else its neighbours need. It leads an editor from a service to its code. */
export type ModuleOf<Services> = Partial<Services> & Record<string, unknown>

/**
 * Read-only all the way down: fields, lists, sets, maps and plain records. What has a life of its own stays as it is: an object
 * of the scene, an element of the page.
 */
type ReadOnlyState<T> = unknown extends T
  ? T
  : T extends Living | ((...given: never[]) => unknown)
    ? T
    : T extends ReadonlyMap<infer Key, infer Value>
      ? ReadonlyMap<Key, ReadOnlyState<Value>>
      : T extends ReadonlySet<infer Item>
        ? ReadonlySet<ReadOnlyState<Item>>
        : T extends WeakMap<infer Key, infer Value>
          ? Pick<WeakMap<Key, ReadOnlyState<Value>>, 'get' | 'has'>
          : { readonly [Field in keyof T]: ReadOnlyState<T[Field]> }

type Living = EventTarget | { clone(): unknown } | { dispose(): void }
