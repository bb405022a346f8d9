const MOST_MS = 3000;

/** Whether the host has another build by now, and of this one perhaps no longer what is loaded later. */
export async function isReplaced(): Promise<boolean> {
  try {
    const reply = await fetch('/', { cache: 'no-store', signal: AbortSignal.timeout(MOST_MS) });
    const own = Array.from(document.scripts, (script) => script.getAttribute('src'));
    const scripts = (await reply.text()).matchAll(/"(\/_expo\/static\/[^"]+\.js)"/g);
    return Array.from(scripts).some(([, address = '']) => !own.includes(address));
  } catch {
    return false;
  }
}
