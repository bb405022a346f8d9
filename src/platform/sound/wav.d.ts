declare module '*.wav' {
  /** On the phone a number, in the browser an address. */
  const file: number | string;
  export default file;
}
