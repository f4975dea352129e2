/** A drawing, imported as text. */
declare module '*.svg' {
  const svg: string;
  export default svg;
}
