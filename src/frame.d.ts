/** A module as a script element of its own; scripts/setup/frameScripts.mjs makes it. */
declare module '*?frame' {
  const script: string
  export default script
}
