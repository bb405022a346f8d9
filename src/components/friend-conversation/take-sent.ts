/** The field without what has been sent. What was typed meanwhile stays, in front of it or behind it. */
export function takeSent(now: string, sent: string): string {
  const place = now.indexOf(sent);
  return place < 0 ? now : now.slice(0, place) + now.slice(place + sent.length).trimStart();
}
