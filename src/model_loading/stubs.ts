import type { ModelLoadingServices } from './services.ts'

/** Answers of what isn't built yet: nothing done, "not handled", none or an empty list. */
export const unbuiltServices = {} satisfies Partial<ModelLoadingServices>
