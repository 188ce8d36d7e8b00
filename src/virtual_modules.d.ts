declare module 'virtual:parse-worker-script' {
  /** The parse worker's body as the text of a classic script. */
  const script: string
  export default script
}
