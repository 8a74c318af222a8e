/** A module as a script element of its own; vite.config.ts makes it. */
declare module '*?frame' {
  const script: string
  export default script
}
