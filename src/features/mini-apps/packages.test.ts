import { strToU8, zipSync } from 'fflate';
import { expect, it } from 'vitest';
import { sha256Hex } from '../../../lib/sha256';
import { openCore } from '../../../tests/core';
import type { FileEntries } from '../../platform/files/file-tree';
import { createStorageProcess } from '../../platform/storage-faults';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { createPackages } from './packages';

const packed = (version: string) => {
  const archive = zipSync({ 'index.html': strToU8(version), 'a/b.js': strToU8('1') });
  const sha256 = sha256Hex(archive);
  return { archive, sha256, version, contentHash: sha256, files: ['index.html'] };
};
const listed = (id: string, version: string) =>
  ({
    id,
    name: id,
    version,
    mobilePackageVersion: version,
    mobileContentHash: packed(version).sha256,
    mobilePages: [],
    mobileCapabilities: [],
  }) as unknown as ExtItem;

/** A phone whose computer hands out `inClear` at home, and the right packages where nobody can listen. */
function open(files: FileEntries = new Map(), process = createStorageProcess(), inClear = (version: string): unknown => packed(version)) {
  const asked: string[] = [];
  let version = '1';
  const from = (way: string, answer: (version: string) => unknown) => (question: (calls: object) => Promise<unknown>) =>
    question({
      fetchExtBundle: (id: string) => {
        asked.push(`${way} ${id}`);
        return Promise.resolve(answer(version));
      },
    });
  const computer = { read: from('clear', inClear), sealed: from('sealed', packed) };
  let packages: ReturnType<typeof createPackages> | undefined;
  const build = (core: Core) => {
    packages = createPackages(core, { computer } as unknown as Ask<'computer'>);
  };
  const { core, clock } = openCore({ surroundings: { files, process }, build });
  if (packages === undefined) throw new Error('not built');
  const { find, installExtPackage, amend } = packages;
  const textOf = async (id: string) => {
    const found = await find(id);
    return found === null ? null : core.deps.platform.files.readText(`${found.directory}index.html`);
  };
  return {
    core,
    asked,
    amend,
    find,
    textOf,
    files,
    async install(id: string, newest: string) {
      version = newest;
      await clock.advance(1000);
      return installExtPackage(listed(id, newest));
    },
  };
}

it('keeps one package of each app, whatever apps are called', async () => {
  const phone = open();
  const ids = ['echo', 'a/b', 'a_b', '..', 'constructor', '%2e%2e'];
  const { submit, domains, read } = phone.core;
  await submit([domains.catalog.update(() => ({ outdatedApps: new Set(['echo', 'other']) }))]);
  for (const [place, id] of ids.entries()) await phone.install(id, String(place));
  await Promise.all([phone.install('echo', '7'), phone.install('echo', '7')]);
  expect(await Promise.all(ids.map(phone.textOf))).toEqual(['7', '1', '2', '3', '4', '5']);
  expect(phone.asked.filter((line) => line.endsWith('echo'))).toHaveLength(2);
  expect([...phone.files.keys()].filter((path) => path.endsWith('/index.html'))).toHaveLength(ids.length);
  expect([...read().outdatedApps]).toEqual(['other']);
  await phone.amend('echo', { visibility: 'private' });
  expect((await phone.find('echo'))?.record).toMatchObject({ version: '7', visibility: 'private', files: ['index.html', 'a/b.js'] });
  expect(await phone.find('nobody')).toBeNull();
});

it('has the package of before or the new one, whole, wherever the process ends', async () => {
  for (let end = 1, isDone = false; !isDone; end++) {
    const files: FileEntries = new Map();
    await open(files).install('echo', '1');
    const process = createStorageProcess(({ kind, number }) => (kind === 'change' && number === end ? 'end-half' : undefined));
    await open(files, process)
      .install('echo', '2')
      .catch(() => undefined);
    isDone = !process.ended;
    const next = open(files);
    expect(['1', '2']).toContain(await next.textOf('echo'));
    await next.install('echo', '3');
    expect([await next.textOf('echo'), [...files.keys()].filter((path) => path.endsWith('/b.js')).length]).toEqual(['3', 1]);
  }
});

it('does not take what somebody in the home network slips in, nor what is not whole', async () => {
  const slipped = open(undefined, undefined, () => packed('evil'));
  await slipped.install('echo', '1');
  expect([await slipped.textOf('echo'), slipped.asked]).toEqual(['1', ['clear echo', 'sealed echo']]);
  for (const files of [['gone.js'], ['../x'], ['a/']]) {
    const phone = open(undefined, undefined, () => ({ ...packed('1'), files }));
    await expect(phone.install('echo', '1')).rejects.toMatchObject({ code: 'bundle_verify_failed' });
    expect([...phone.files.keys()].some((path) => path.includes('echo'))).toBe(false);
  }
});
