/**
 * The text of bytes that come in pieces, cut anywhere. With a decoder of its own a stream goes on behind them: what is left of a
 * character waits there.
 */
export function textOfPieces(pieces: Iterable<Uint8Array>, stream?: TextDecoder): string {
  const decoder = stream ?? new TextDecoder();
  let text = '';
  for (const piece of pieces) text += decoder.decode(piece, { stream: true });
  return stream === undefined ? text + decoder.decode() : text;
}
