// Whether files can go to the computer now, and which way each of them. Where one cannot, the user hears why before anything leaves.
import { tellUser } from '../../../../lib/coded-error';
import { carriesFiles, type RoadForFiles } from '../connection/model/road-for-files';
import { deviceCopy } from '../core/copy/copy';
import { placeNamed } from '../prompts/model/file-place';
import type { ComposerAttachment } from '../prompts/model/prompt-attachment';
import { isSmallPicture, SMALL_IMAGE_MAX_PER_PROMPT } from '../prompts/model/small-prompt-image';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { admitChatAttachment, type FileFacts, type Way } from './model/admit-chat-attachment';
import { passageOf } from './model/passage-of';
import { relayLackText, relayLimitText } from './model/relay-facts';
import { type FileRefusal, refusalText } from './model/way-words';

/** Why files of a draft cannot go. Nothing has left for it, and nobody has paid. */
interface Refusal {
  readonly text: string;
  /** Without them the rest can go; none when nothing can. */
  readonly files: readonly ComposerAttachment[];
}

export function createAdmitFiles(core: Core, ask: Ask<'reach' | 'allowance'>) {
  const { clock, read } = core;

  const now = () => ({
    road: core.captureAssetScope().road,
    congested: ask.allowance.getRelayQuotaFacts()?.congestion !== undefined,
  });
  const whyNot = (refusal: FileRefusal) => {
    const facts = ask.allowance.getRelayQuotaFacts();
    return refusal === 'congested' && facts !== null ? relayLimitText(facts, clock.wall()) : refusalText(refusal, read().networkType);
  };
  /** Fails with the reason where there is no way. */
  const admitted = <Found>(choice: { readonly way: Found } | { readonly refused: FileRefusal }): Found => {
    if ('refused' in choice) throw tellUser(whyNot(choice.refused));
    return choice.way;
  };

  /** The road that a file would take. Right after the start, and after another app was in front, the phone looks for it anew. */
  const findRoad = async (signal: AbortSignal): Promise<RoadForFiles> => {
    await ask.reach.settled(signal);
    const { road } = core.captureAssetScope();
    // Over a slow line the first attempt runs out of time.
    if (road === 'none' || road === 'confirming') await ask.reach.settled(signal);
    return core.captureAssetScope().road;
  };

  return {
    /** The way of a file in a draft. Fails with the reason when it cannot go now. */
    wayOf: (file: ComposerAttachment) => admitted(passageOf(file, now())),
    roadForFiles: findRoad,

    /** Which ways files would go that are in no draft yet. Fails with the reason when one cannot go. `images`: those in the draft. */
    admitChatAttachments(files: readonly FileFacts[], images = 0): readonly Way[] {
      const known = { ...now(), smallImageCount: images };
      return files.map((file) => admitted(admitChatAttachment(file, known)));
    },

    /** Looks at all files of a prompt before one of them leaves, once the phone has found its road. Null when they can go together. */
    async admitPrompt(files: readonly ComposerAttachment[], signal: AbortSignal): Promise<Refusal | null> {
      if (files.length === 0) return null;
      const road = await findRoad(signal);
      if (!carriesFiles(road)) return { text: whyNot(road), files: [] };
      const tooMany = files.filter(({ kind }) => kind === 'image').slice(SMALL_IMAGE_MAX_PER_PROMPT);
      if (tooMany.length > 0) return { text: whyNot('images'), files: tooMany };

      const passages = files.map((file) => ({ file, passage: passageOf(file, now()) }));
      const refused = passages.flatMap(({ file, passage }) => ('refused' in passage ? { file, why: passage.refused } : []));
      const [first] = refused;
      if (first !== undefined) return { text: whyNot(first.why), files: refused.map(({ file }) => file) };
      const isOnlyThere = files.some(({ stagingId, localRef }) => placeNamed(stagingId) === 'cloud' && localRef === undefined);
      const others = isOnlyThere ? files.filter((file) => !isSmallPicture(file)) : [];
      if (others.length > 0) return { text: whyNot('mixed'), files: others };

      // They share what the relay still carries today.
      const relayed = passages.flatMap(({ file, passage }) => ('way' in passage && passage.way === 'relay' ? file : []));
      if (relayed.length === 0) return null;
      const facts = ask.allowance.getRelayQuotaFacts();
      // For the next try: not every page keeps them fresh.
      if (facts === null) void ask.allowance.refreshRelayQuota();
      const sizes = relayed.map(({ size }) => size);
      const lack = facts === null ? deviceCopy().attachments.quotaUnknown : relayLackText(facts, sizes, clock.wall());
      return lack === undefined ? null : { text: lack, files: relayed };
    },
  };
}
