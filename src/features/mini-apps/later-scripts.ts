// What nobody needs who opens no mini app: it comes after the first screen, or with the first app.

/** Comes once. After a failure the next who needs it tries again. */
function later<Script>(read: () => Promise<Script>) {
  let script: Script | undefined;
  return { load: async () => (script ??= await read()) };
}

/** With it comes what every page runs first. */
export const bootScript = later(() => import('./build-boot-js'));
export const bridgeCalls = later(() => import('./bridge/calls'));
export const unpacking = later(() => import('./unpack'));

export const scriptsOfApps = [bootScript, bridgeCalls, unpacking] as const;
