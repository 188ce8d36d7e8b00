/** The parse worker's message loop. */
export {}
