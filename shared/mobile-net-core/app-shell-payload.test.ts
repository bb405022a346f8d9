/*
 * These tests fix three gates: a size limit on large replies that depends on the transport last
 * reported, a check of package and icon bytes against their declaration, and a filter that turns a
 * manifest into the commands a relay may carry. The payload tests assert the exact message shown
 * to the user, since one error code covers several faults.
 */
import { expect, it } from 'vitest';
import { sha256Hex } from '../../lib/sha256';
import { appShellReadOptions, verifyAppShellBundle, verifyAppShellIcon } from './app-shell-payload';
import { mobileRelayBodyAllowed, mobileRelayCommands } from './mobile-relay';

it('refuses a large reply unless it came over a direct road', () => {
  let direct = true;
  const { onTransport, onBytes } = appShellReadOptions(() => direct);
  // One byte above 2 MiB. The limit itself, 2_097_152, still passes.
  const large = () => onBytes(2_097_153);
  expect(large).toThrow(expect.objectContaining({ code: 'app_shell_too_large', message: '应用骨架超过2 MiB，请使用直连' }));
  onBytes(2_097_152);
  onTransport('dc');
  large();
  onTransport('tunnel');
  expect(large).toThrow('请使用直连');
  direct = false;
  // `isDirect` is asked when the transport is reported, so clearing `direct` takes effect with
  // this call. For "lan" it is not asked at all.
  onTransport('dc');
  expect(large).toThrow('请使用直连');
  onTransport('lan');
  large();
});

it('passes a package and an icon on only when their bytes are what was declared', async () => {
  const sha256 = sha256Hex(Uint8Array.of(65)).toUpperCase();
  const reply = { sha256, zipBase64: 'QQ==', version: '1' };
  const read = { archive: Uint8Array.of(65), sha256: sha256.toLowerCase(), version: '1', contentHash: '', files: undefined };
  await expect(verifyAppShellBundle(reply, sha256Hex)).resolves.toEqual(read);
  // The digest is well formed, so the encoding is what fails. "QR==" would decode to the same byte
  // as "QQ==" but leaves unused bits set; "QQ==QQ==" has a proper tail and fails only in the
  // decoder.
  for (const zipBase64 of ['QR==', 'QQ=A', 'Q===', 'QQ', 'QQ= ', '', 'QQ==QQ==', undefined])
    await expect(verifyAppShellBundle({ sha256, zipBase64 }, sha256Hex)).rejects.toThrow('应用静态包编码无效');
  // "Qg==" is clean Base64 for byte 66, so only the digest comparison catches it.
  for (const wrong of [undefined, { ...reply, sha256: sha256.slice(1) }, { ...reply, zipBase64: 'Qg==' }])
    await expect(verifyAppShellBundle(wrong, sha256Hex)).rejects.toThrow('应用静态包SHA校验失败');

  const icon = { contentType: 'IMAGE/svg+xml', dataBase64: 'QUI=' };
  expect(verifyAppShellIcon(icon)).toBe(icon);
  for (const contentType of ['image/', 'text/plain'])
    expect(() => verifyAppShellIcon({ ...icon, contentType })).toThrow('应用图标格式无效');
  expect(() => verifyAppShellIcon({ ...icon, dataBase64: 'QUJ=' })).toThrow('应用静态包编码无效');
});

it('lets through the cloud only what a manifest marks as reading', () => {
  const read = { mode: 'read', mobileRelay: 'control-v1' };
  const commands = {
    sync: { ...read, subcommands: { status: read, push: { mode: 'write' } } },
    tool: { mode: 'write', subcommands: { list: read, slow: read } },
    '-x': { ...read, subcommands: { status: read } },
    ['x'.repeat(65)]: read,
  };
  const manifest = { cli: { commands }, async_commands: ['tool slow'] };
  // "tool slow" reads too, but is listed as asynchronous; "-x" drops out together with its
  // subcommand.
  expect(mobileRelayCommands(manifest)).toEqual(['sync', 'sync status', 'tool list']);
  const many = Object.fromEntries(Array.from({ length: 300 }, (_, index) => [`c${index}`, read]));
  expect([mobileRelayCommands({ cli: { commands: many } }).length, mobileRelayCommands({})]).toEqual([256, []]);

  const bodies = [{ command: 'sync' }, { command: 'sync', flags: {} }, { command: 'sync', flags: null }, { command: 'tool' }];
  const allowed = [...bodies, { command: 'sync', more: 1 }, [], null].map((body) => mobileRelayBodyAllowed(manifest, body));
  expect(allowed).toEqual([true, true, false, false, false, false, false]);
});
