declare module '*.txt' {
  /** The number under which the app knows it. */
  const asset: number;
  export default asset;
}
