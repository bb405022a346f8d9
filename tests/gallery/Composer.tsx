/*
 * Draws the composer in two ways: one that can be typed in and sent from, and a column of panes in
 * fixed states. Both read their text from one `drafts` object, where a draft is found by an owner
 * and a key. `Composer` switches between two keys and plays the sending itself, with delays and a
 * failure on demand. `ComposerStates` takes its drafts from `words`, which saves them while the
 * module loads, before anything is drawn.
 */
import { useState } from 'react';
import { TextInput, View } from 'react-native';
import { tellUser } from '../../lib/coded-error';
import { ComposerPane, type ComposerProps } from '../../src/components/composer/ComposerPane';
import { ChatStatusProvider } from '../../src/components/status/ChatStatusProvider';
import { DialogHost } from '../../src/components/status/DialogHost';
import { StatusHost } from '../../src/components/status/StatusHost';
import { Button } from '../../src/components/ui/Button';
import { Text } from '../../src/components/ui/Text';
import { createDrafts } from '../../src/features/control-plane/prompts/drafts/create-drafts';
import type { DraftHandoff } from '../../src/features/control-plane/prompts/model/draft-handoff';
import { inlineRelaySmallImage } from '../../src/features/control-plane/prompts/model/inline-image';
import type { ComposerAttachment } from '../../src/features/control-plane/prompts/model/prompt-attachment';
import { clock } from '../../src/platform/clock';
import { contentCache } from '../../src/platform/content-cache';
import { largeFiles } from '../../src/platform/large-files';
import { random } from '../../src/platform/random';
import { useTheme } from '../../src/theme/AppThemeProvider';
import { SampleCore } from '../screens/sample-core';
import { connectedTo, createSampleStore } from '../screens/sample-store';

/**
 * Shared by the whole module and exported, so the cloud chat sample writes to the same object. A
 * second one would not have the changes that this one holds in memory.
 */
export const drafts = createDrafts({
  contentCache,
  files: largeFiles,
  // No prompts wait to be sent: the drafts start beside an empty outbox.
  loadOutbox: () => Promise.resolve([]),
  clock,
  random,
});
const store = createSampleStore(connectedTo('mac'));
const nothing = () => undefined;

/**
 * What both samples stand in. The two hosts are inside `ChatStatusProvider`, next to the composer,
 * so that all of them share one provider.
 */
function Page({ children }: { readonly children: React.ReactNode }) {
  return (
    <SampleCore store={store} drafts={drafts}>
      <ChatStatusProvider route="/">
        {children}
        <StatusHost />
        <DialogHost />
      </ChatStatusProvider>
    </SampleCore>
  );
}

const PICTURE_BYTES = 200_000;

/** As large as pictures may be that travel in the prompt. */
const addPictures = async (key: string) => {
  // One after the other: each change is awaited before the next begins, so the pictures are added
  // in the order p0 to p3. Together they hold 4 × 200,000 = 800,000 bytes.
  for (const at of [0, 1, 2, 3]) {
    // Each picture is filled with a number of its own, 1 for p0 up to 4 for p3, so no two have the
    // same content. The bytes are no real PNG, whatever the mime says.
    const bytes = new Uint8Array(PICTURE_BYTES).fill(at + 1);
    const attachment = inlineRelaySmallImage({ id: `p${at}`, name: `p${at}.png`, mime: 'image/png', bytes });
    await drafts.changeComposerDraft('gallery', key, { kind: 'attachment', attachment });
  }
};

/** What the composer is measured beside. */
function Bare() {
  const { colors } = useTheme();
  const [text, setText] = useState('');
  // With lines of 22, a height of 160 has room for seven whole lines (154) if there is no padding;
  // longer text has to scroll.
  const style = { maxHeight: 160, color: colors.text1, fontSize: 16, lineHeight: 22 };
  return <TextInput aria-label="bare" multiline value={text} onChangeText={setText} style={style} />;
}

/** One composer over the browser's own storage, with two drafts, and a bare input beside it. */
export function Composer() {
  const { colors } = useTheme();
  // Half of the draft's address; the owner is always `gallery`. The buttons below change only this
  // key, and the pane stays mounted while its `draftContext` changes.
  const [key, setKey] = useState('home:/one');
  const [sent, setSent] = useState('');
  const [focused, setFocused] = useState(true);
  // Stands in for the real sending. A text with `fail` in it is refused after 1000 ms; any other
  // is accepted after 200 ms and appears in the status line with the revision handed over. So `hi`
  // with revision 3 becomes `hi · 3`, and without a handoff `hi · no draft`. Attachments are not
  // looked at.
  const send = async (text: string, _attachments: readonly ComposerAttachment[], handoff?: DraftHandoff) => {
    await new Promise((resolve) => setTimeout(resolve, text.includes('fail') ? 1000 : 200));
    // Thrown before `setSent`, so the status line keeps the last text that went through.
    if (text.includes('fail')) throw tellUser('工作区已变化，草稿已保留');
    setSent(`${text} · ${handoff?.revision ?? 'no draft'}`);
  };
  return (
    <Page>
      <View style={{ flex: 1, justifyContent: 'flex-end', gap: 16, padding: 16, backgroundColor: colors.bgBase }}>
        <Bare />
        <Text role="status">{sent}</Text>
        <View style={{ flexDirection: 'row', gap: 8 }}>
          {['home:/one', 'home:/two'].map((name) => (
            <Button
              key={name}
              size="small"
              kind="secondary"
              label={name}
              onPress={() => {
                setKey(name);
              }}
            />
          ))}
          <Button size="small" kind="secondary" label="pictures" onPress={() => void addPictures(key)} />
          <Button
            size="small"
            kind="secondary"
            label={focused ? 'leave' : 'return'}
            onPress={() => {
              // Turns `focused` and `enabled` of the pane together, as when one leaves the page
              // and returns to it.
              setFocused(!focused);
            }}
          />
        </View>
        <ComposerPane
          busy={false}
          focused={focused}
          enabled={focused}
          draftContext={{ ownerKey: 'gallery', key }}
          onSend={send}
          onStop={nothing}
        />
      </View>
    </Page>
  );
}

/**
 * The size fits the data: four base64 characters carry three bytes.
 */
const image: ComposerAttachment = {
  stagingId: 'inline:1',
  inlineDataUrl: 'data:image/png;base64,AAAA',
  name: 'IMG_20260412_HDR.jpg',
  mime: 'image/png',
  size: 3,
  kind: 'image',
};
/**
 * Differs from the image in id, name and kind; the rest is taken over from it.
 */
const sheet: ComposerAttachment = { ...image, stagingId: 'staging:1', name: '价格表.csv', kind: 'file' };
/** A draft that says so. */
const words = (text: string, attachments: readonly ComposerAttachment[] = []) => {
  // The text itself is part of the key, so different texts have different drafts. Two states with
  // the same words would share one.
  const draftContext = { ownerKey: 'gallery', key: `home:/${text}` };
  // An empty selection behind the last character: seven characters give 7 to 7.
  const selection = { start: text.length, end: text.length };
  // Not awaited: the context is returned at once, while the saving may still go on.
  void drafts.saveComposerDraft(draftContext.ownerKey, draftContext.key, { text, attachments, selection });
  return { draftContext };
};

/**
 * The key is the caption, the value what differs from an idle pane. `draftContext: null` stands
 * for a composer without a draft.
 */
const states: Readonly<Record<string, Partial<ComposerProps>>> = {
  空闲: { draftContext: null },
  '空闲，有草稿': words('整理下载文件夹'),
  正在回答: { draftContext: null, busy: true },
  '正在回答，排队发送': { ...words('顺便把 412M 的图片也压一压'), busy: true, stopActive: true },
  还没有选择电脑: { draftContext: null, disabled: true },
  附件: words('这张图里的价格不对', [image, sheet]),
  提到应用: words('把 [泡茶计时](orvo-app://tea-timer) 的提示音改轻一点，再对一下价格'),
};

/**
 * The props of a state are spread last and so win over the defaults: `busy` is false unless the
 * state says otherwise. No state sets `enabled`, so it is false for the whole column.
 */
export function ComposerStates() {
  const { colors } = useTheme();
  return (
    <Page>
      <View style={{ flex: 1, gap: 18, paddingVertical: 18, backgroundColor: colors.bgBase }}>
        {Object.entries(states).map(([name, props]) => (
          <View key={name} style={{ gap: 6, paddingHorizontal: 16 }}>
            <Text variant="caption" tone="faint">
              {name}
            </Text>
            <ComposerPane busy={false} focused enabled={false} onSend={nothing} onStop={nothing} {...props} />
          </View>
        ))}
      </View>
    </Page>
  );
}
