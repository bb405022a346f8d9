// The installed apps over HTTP: their list, packages, icons and commands.
import { wait, type Clock } from '../../lib/clock';
import { mobileRelayCommands } from '../../shared/mobile-net-core/mobile-relay';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { InstalledApps } from './installed';
import { iconOf, packageOf } from './packages';
import type { MiniApp } from './shelf';

interface AppRoutesOptions {
  readonly clock: Clock;
  readonly apps: InstalledApps;
  /** Commands may pass through the cloud. Earlier programs knew no such thing. */
  readonly relays: boolean;
}

const SLOW_MS = 8000;
/** One more than a page may get. */
const LARGE = 2_097_153;

/**
 * Commands with this mark are the ones a phone may relay: in the test the list shows status and
 * echo, but not slow, large or write.
 */
const reading = { mode: 'read', mobileRelay: 'control-v1' };
const manifestOf = ({ id, name, description, pages = [], capabilities = [], interactions = [] }: MiniApp, version: string) => ({
  id,
  name,
  version,
  description,
  ui: { mobile: { pages, capabilities } },
  sysapp: { interactions },
  cli: { commands: { status: reading, echo: reading, slow: {}, large: {}, write: {} } },
});

export function appRoutes({ clock, apps, relays }: AppRoutesOptions): Readonly<Record<string, Handler>> {
  // Throws instead of returning undefined, so the handlers can go on with a real app. The list is
  // read afresh on every call, so an app that was removed gets a 404 from then on.
  const found = ({ params }: Call): MiniApp => {
    const app = apps.all().find(({ id }) => id === params['id']);
    if (app === undefined) throw new Refusal(json({ ok: false, error: '未找到该应用' }, 404));
    return app;
  };
  const row = (app: MiniApp) => {
    // The defaults decide the row: an app without a source counts as from the marketplace and gets
    // stage "release", while any other source gives "dev".
    const { id, visibility = 'public', source = 'marketplace', hasMobileUi = true } = app;
    const version = apps.versionOf(id);
    const manifest = manifestOf(app, version);
    return {
      id,
      manifest,
      stage: source === 'marketplace' ? 'release' : 'dev',
      source,
      visibility,
      status: 'ready',
      hasMobileUi,
      mobilePackageVersion: hasMobileUi ? version : '',
      mobileContentHash: hasMobileUi ? packageOf(app, version).contentHash : null,
      mobileRelayCommands: relays ? mobileRelayCommands(manifest) : [],
    };
  };
  const run: Handler = async (call) => {
    const { id, name } = found(call);
    const command = call.text('command');
    // Waits on the world's clock, so under a manual clock the reply comes only once someone
    // advances it by 8000 ms.
    if (command === 'slow') await wait(clock, SLOW_MS);
    // Raises the app's data version and emits ext.data.changed before the reply is made.
    if (command === 'write') apps.changeData(id);
    // Looks the output up by command: echo returns its flags, large its long text. For status,
    // slow and write the lookup gives undefined, and the sentence in the reply below takes its
    // place. The long text is built for large alone.
    const output: unknown = { echo: call.input['flags'] ?? {}, large: 'x'.repeat(command === 'large' ? LARGE : 0) }[command];
    return json({ ok: true, command, output: output ?? `${name}：一切正常` });
  };

  return {
    'GET /agent/ext/list': ({ text }) =>
      json({
        items: apps
          .all()
          .filter(({ id }) => text('id') === '' || text('id') === id)
          .map(row),
      }),
    'GET /agent/ext/:id/bundle': (call) => {
      const app = found(call);
      // Packed with the same version as the list row, so its contentHash matches the
      // mobileContentHash there.
      return json(packageOf(app, apps.versionOf(app.id)));
    },
    'GET /agent/ext/:id/icon': (call) => {
      // Two different 404s are possible: found refuses an app that is not installed, and the next
      // line one that has no icon.
      const icon = iconOf(found(call));
      if (icon === undefined) throw new Refusal(json({ ok: false, error: 'icon_not_found' }, 404));
      return json({ contentType: icon.contentType, dataBase64: Buffer.from(icon.bytes).toString('base64') });
    },
    'GET /agent/ext/:id/data-version': (call) => json({ ok: true, v: apps.dataVersion(found(call).id) }),
    'POST /agent/ext/:id/run': run,
    ...(relays ? { 'POST /agent/ext/:id/relay-read': run } : {}),
  };
}
