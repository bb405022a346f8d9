/** One array of all pieces by their number, from 0 on; `length` is their sum. */
export function joinPieces(pieces: ReadonlyMap<number, Uint8Array>, length: number): Uint8Array {
  const whole = new Uint8Array(length);
  let at = 0;
  for (let seq = 0; seq < pieces.size; seq++) {
    const piece = pieces.get(seq) ?? new Uint8Array();
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}
