import { deepEqual, equal } from 'node:assert/strict';
import type { Scenario } from './scenario';
import { amongPeople } from './truth/among-people';
import { atTheAccount } from './truth/at-the-account';
import { atTheComputer } from './truth/at-the-computer';
import { elsewhere } from './truth/elsewhere';
import { changingCalls } from './truth/names';
import { judge, troubles, type Play, type Trouble } from './truth/play';

type Plays = Readonly<Record<string, Play | readonly Play[] | string>>;
const groups: Readonly<Record<string, Plays>> = {
  'At the computer': atTheComputer,
  'At the account': atTheAccount,
  'Among people': amongPeople,
  Elsewhere: elsewhere,
};

const APP = 'of a mini app, which hears each failure as it is';
const FILE = 'of a file on its way, whose message or pages tell what becomes of it';
const ITSELF = 'the app does it by itself; nobody is told';
/** What sends more than a question, and is no change that somebody makes by this name. */
const noPlays: Readonly<Record<string, string>> = {
  callFriendsBridge: 'carries letters and shares, which are played by their own names',
  callDaemonProxy: APP,
  runExtCommand: APP,
  appAssetContext: APP,
  appAssetReadUrl: APP,
  fetchAppAssetChunk: APP,
  appAssetPromote: APP,
  mintAssetUrl: FILE,
  uploadStaging: FILE,
  assetUploadInit: FILE,
  assetUploadChunk: FILE,
  assetUploadComplete: FILE,
  openHistoryAttachment: FILE,
  appFavorites: 'kept on the phone, and sent again until the computer has it',
  asr: 'changes nothing: speech is written down',
  connectDevice: ITSELF,
  refreshSession: ITSELF,
  registerDeviceSession: ITSELF,
  linkBindingGrant: ITSELF,
  putToolGroupStyle: 'no page of this app does it',
  'human.begin': 'no page of this app does it',
  'human.verify': 'no page of this app does it',
  'invite.phone': 'no page of this app does it',
  'devices.revoke': 'no page of this app does it',
};

const column = (text: string) => text.padEnd(18);

export const scenario: Scenario = {
  about: 'everything that people change, answered late, lost after the work, and refused: what they read is what is true',
  async run({ say, words }) {
    const names = await changingCalls();
    const played = new Set(Object.values(groups).flatMap((plays) => Object.keys(plays)));
    deepEqual(
      names.filter((name) => !played.has(name) && !(name in noPlays)),
      [],
      'these change something, and nobody plays them',
    );
    deepEqual(
      Object.keys(noPlays).filter((name) => !names.includes(name)),
      [],
      'these are gone',
    );

    const wrong: string[] = [];
    const chosen = Object.entries(groups).flatMap(([group, plays]) =>
      Object.entries(plays).flatMap(([name, its]) =>
        typeof its === 'string' || (words.length > 0 && !words.includes(name)) ? [] : [{ group, name, its: [its].flat() }],
      ),
    );
    let heading = '';
    for (const { group, name, its } of chosen) {
      if (group !== heading) say(`\n${[(heading = group).padEnd(36), ...Object.keys(troubles).map(column)].join('')}`);
      for (const play of its) {
        const cells: string[] = [];
        for (const trouble of Object.keys(troubles) as Trouble[]) {
          const { isTrue, claim, isDone, words: read } = await judge(play, trouble);
          cells.push(column(isTrue ? claim : 'FALSE'));
          if (!isTrue) wrong.push(`${name}, ${trouble}: it is ${isDone ? 'done' : 'not done'}, and the user reads “${read ?? ''}”`);
        }
        say(`${[name, play.note ?? []].flat().join(': ').padEnd(36)}${cells.join('')}`);
      }
    }
    for (const one of wrong) say(one);
    equal(wrong.length, 0);
  },
};
