import type { SessionProjection } from './session-projection';

type Derive = (known: SessionProjection | undefined) => SessionProjection | undefined;

/** A change may be planned several times: the same session answers the same result. */
export function deriveOnce(derive: Derive): Derive {
  let last: { readonly known: SessionProjection | undefined; readonly after: SessionProjection | undefined } | undefined;
  return (known) => {
    if (last === undefined || last.known !== known) last = { known, after: derive(known) };
    return last.after;
  };
}
