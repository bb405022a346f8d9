/*
 * Plays a user who writes in the composer, ends the app and starts it again, four runs over one
 * world, one manual clock and one phone's kept storage. The local start function boots a run,
 * signs in if needed, and hands back helpers that type, change drafts and show the text with its
 * cursor. Text goes through the editor into the draft store while the clock is advanced, and the
 * next run must find it there. Each run builds on what the one before left behind, so their order
 * matters.
 */
import { deepEqual, equal, match } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld } from '../../sandbox/world';
import { createBringing } from '../../src/components/composer/bring-files';
import { createComposerEditor } from '../../src/components/composer/composer-editor';
import { insertAppMention } from '../../src/components/composer/mentions/app-mentions';
import { projectMentionEditor, readMentionEdit } from '../../src/components/composer/mentions/mention-editor';
import { detectAppMention } from '../../src/components/composer/mentions/typed-mention';
import { createSender } from '../../src/components/composer/send-draft';
import { snapshotOwnerFromState } from '../../src/features/control-plane/core/snapshot-owner';
import { composerDraftKey } from '../../src/features/control-plane/prompts/drafts/model/draft-key';
import type { DraftHandoff } from '../../src/features/control-plane/prompts/model/draft-handoff';
import { createStorageProcess } from '../../src/platform/storage-faults';
import { newPhone, startPhone } from '../whole-phone';
import type { Scenario } from './scenario';

export const scenario: Scenario = {
  about: 'writes in the composer, ends the app, and finds text, cursor and a named app again; storage that fails loses nothing',
  async run({ say }) {
    const clock = createManualClock();
    const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
    const kept = newPhone();
    let isBroken = false;

    /** The next run of the app, with the composer of this workspace's or this session's draft. */
    const start = async (sessionId?: string) => {
      // The flag is read at the moment of each storage operation, so it can be switched between
      // runs. Just reads of draft keys fail; the account and connection stay readable, and a
      // broken run still gets as far as the composer.
      const phone = startPhone(
        world,
        clock,
        kept,
        createStorageProcess(({ kind, key }) => (isBroken && kind === 'read' && key.includes('.draft.') ? 'fail' : undefined)),
      );
      await clock.advance(10);
      if (phone.state().accountUser === null) {
        await phone.finish(phone.state().loginToAccount('13800138001', 'Orvo2027'));
        await phone.finish(phone.state().connectToDevice('pc-studio'));
      }
      const editor = createComposerEditor(phone.deps.drafts);
      const ownerKey = snapshotOwnerFromState(phone.state()) ?? '';
      const told: string[] = [];
      const props = { ownerKey, focused: true, report: (text: string) => told.push(text) };
      const visit = async (session?: string) => {
        // Without a session the key stands for the workspace's draft, so visit() with no argument
        // returns to the text written on the home side.
        const key = composerDraftKey(session, phone.state().runtimeConfig.workspacePath, ownerKey) ?? '';
        editor.place({ ...props, context: { ownerKey, key } });
        // Taken before the clock moves: this is what the composer shows in the instant of the
        // change, before the stored draft has had time to load. Callers expect '' here, or text of
        // the previous draft would show under the new key.
        const atOnce = editor.store.getState().text;
        await clock.advance(500);
        return atOnce;
      };
      await visit(sessionId);
      const write = async (next: string) => {
        // The caller gives the text as the user sees it, with an app's plain name. The edit is
        // worked out against the stored text, so a mention that was not touched keeps its link.
        const edit = readMentionEdit(editor.store.getState().text, next);
        editor.write(edit.text, edit.cursor);
        await clock.advance(500);
      };
      const shown = () => {
        const { text, selection } = editor.store.getState();
        // The stored text holds a link where the user sees a name, so a stored cursor offset is
        // too large for the shown text and has to be converted before slicing.
        const { text: display, toDisplay } = projectMentionEditor(text);
        const cursor = toDisplay(selection.start);
        return `${display.slice(0, cursor)}|${display.slice(cursor)}`;
      };
      return { phone, editor, told, visit, write, shown };
    };

    const first = await start();
    await first.write('把 #');
    const { text, selection } = first.editor.store.getState();
    const typed = detectAppMention(text, selection.start);
    await first.phone.finish(first.phone.state().refreshMobileApps());
    const { apps } = first.phone.state();
    say(`the computer lists its apps: ${apps.map(({ name }) => name).join(', ')}`);
    const tea = apps.find(({ id }) => id === 'tea-timer');
    // Replaces the stretch from the typed # up to the cursor with the mention; the # is gone from
    // the text afterwards.
    const named = insertAppMention(text, typed?.start ?? 0, selection.start, tea?.id ?? '', tea?.name ?? '');
    first.editor.write(named.text, named.cursor);
    await first.write('把 泡茶计时 改轻一点');
    // This offset counts in the stored text, behind the link and its space. It still fits after
    // the last write, because that added text behind it.
    first.editor.select({ start: named.cursor, end: named.cursor });
    await clock.advance(500);
    say(`written:                 ${first.shown()}`);
    first.phone.host.dispose();

    const second = await start();
    equal(second.shown(), '把 泡茶计时 |改轻一点');
    // The shown text looks the same with or without a link, so the stored text is checked as well.
    match(second.editor.store.getState().text, /\[泡茶计时\]\(orvo-app:\/\/tea-timer\)/);
    say(`after the next start:    ${second.shown()}`);
    equal(await second.visit('s1'), '');
    await second.write('another draft');
    equal(await second.visit(), '');
    equal(second.shown(), '把 泡茶计时 |改轻一点');
    say('a session has a draft of its own; between the two the composer is empty at once');
    // Leaving out the name removes the whole link. The two spaces that remain are the one before
    // and the one behind the mention.
    await second.write('把  改轻一点');
    equal(second.editor.store.getState().text, '把  改轻一点');
    second.phone.host.dispose();

    // Set before the start, because the draft is read while the run is being set up. Nothing is
    // written in this run, so the next one can prove that the stored draft survived.
    isBroken = true;
    const third = await start();
    deepEqual([third.shown(), third.told], ['|', ['草稿无法读取：请重试']]);
    say(`storage fails:           "${third.told[0]}"`);
    third.phone.host.dispose();
    isBroken = false;

    const last = await start();
    equal(last.editor.store.getState().text, '把  改轻一点');
    say(`and works again:         ${last.shown()}`);
    const handed: DraftHandoff[] = [];
    const send = createSender(
      last.editor,
      last.phone.deps.drafts,
      createBringing(last.phone.state, () => Promise.resolve(false), last.phone.deps.drafts),
    );
    await send((_text, _attachments, handoff) => {
      if (handoff !== undefined) handed.push(handoff);
    });
    deepEqual([handed[0]?.text, last.shown()], ['把  改轻一点', '|']);
    say(`sent as revision ${handed[0]?.revision} of the draft; the composer is empty`);
    last.phone.host.dispose();
  },
};
