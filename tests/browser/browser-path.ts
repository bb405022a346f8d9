import { existsSync, mkdirSync } from 'node:fs';
import { resolve } from 'node:path';

/** The browser that the tests drive: CHROMIUM, or the one that comes with the packages (Linux on x64). */
export async function browserPath(): Promise<string> {
  const chosen = process.env['CHROMIUM'];
  if (chosen !== undefined) return chosen;
  const { TMPDIR } = process.env;
  const place = resolve('node_modules/.cache/chromium');
  mkdirSync(place, { recursive: true });
  Object.assign(process.env, { AWS_LAMBDA_JS_RUNTIME: 'nodejs22.x', TMPDIR: place });
  if (existsSync('/etc/fonts')) process.env['FONTCONFIG_PATH'] ??= '/etc/fonts';
  try {
    const { default: shipped } = await import('@sparticuz/chromium');
    return await shipped.executablePath();
  } finally {
    if (TMPDIR === undefined) delete process.env['TMPDIR'];
    else process.env['TMPDIR'] = TMPDIR;
  }
}
