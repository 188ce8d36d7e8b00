/** Hears the pointers of one surface, or those of one kind of gesture. */
export interface GestureRecogniser {
  install(): void
  /** Lets go of every finger, as if none were down. */
  reset(): void
}
