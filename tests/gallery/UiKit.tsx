/*
 * Lays out the components of the interface kit on one scrolling page, to compare them with each
 * other and in the current theme. `Piece` puts a caption above a group of samples, while rows,
 * cards and windows stand directly on the page, as they need its full width. Most samples have
 * fixed props and callbacks that do nothing. A few are live: one boolean drives the switch row,
 * the choice row and the fold, and another state drives the segments. A toast can be called up
 * with the button of the fold.
 */
import { useState, type ReactNode } from 'react';
import { ScrollView, View } from 'react-native';
import { useToast } from '../../src/components/market/use-toast';
import { DialogCard } from '../../src/components/status/DialogCard';
import { Button } from '../../src/components/ui/Button';
import { Chevron } from '../../src/components/ui/Chevron';
import { Chip } from '../../src/components/ui/Chip';
import { Fold } from '../../src/components/ui/Fold';
import { FriendButton } from '../../src/components/ui/FriendButton';
import { Icon } from '../../src/components/ui/Icon';
import { iconShapes, type IconName } from '../../src/components/ui/icon-shapes';
import { IconButton } from '../../src/components/ui/IconButton';
import { InitialDisc } from '../../src/components/ui/InitialDisc';
import { NoteBox } from '../../src/components/ui/NoteBox';
import { PathText } from '../../src/components/ui/PathText';
import { Card } from '../../src/components/ui/rows/Card';
import { ChoiceRow } from '../../src/components/ui/rows/ChoiceRow';
import { LinkRow } from '../../src/components/ui/rows/LinkRow';
import { ListRow } from '../../src/components/ui/rows/ListRow';
import { RowGroup } from '../../src/components/ui/rows/RowGroup';
import { RowIcon } from '../../src/components/ui/rows/RowIcon';
import { RowNote } from '../../src/components/ui/rows/RowNote';
import { SectionTitle } from '../../src/components/ui/rows/SectionTitle';
import { SwitchRow } from '../../src/components/ui/rows/SwitchRow';
import { ScreenState } from '../../src/components/ui/ScreenState';
import { SearchField } from '../../src/components/ui/SearchField';
import { Segments } from '../../src/components/ui/Segments';
import { Sheet } from '../../src/components/ui/Sheet';
import { SpeechBubble } from '../../src/components/ui/SpeechBubble';
import { Spinner } from '../../src/components/ui/Spinner';
import { StatusDot } from '../../src/components/ui/StatusDot';
import { Switch } from '../../src/components/ui/Switch';
import { Tag } from '../../src/components/ui/Tag';
import { Text } from '../../src/components/ui/Text';
import { TextField } from '../../src/components/ui/TextField';
import { TickBox } from '../../src/components/ui/TickBox';
import { TopBar } from '../../src/components/ui/TopBar';
import { useTheme } from '../../src/theme/AppThemeProvider';
import { makeStyles } from '../../src/theme/make-styles';

/**
 * For samples that need a callback to be complete, but have nothing to do when pressed.
 */
const nothing = () => undefined;

/** The pieces of the kit under their names, in the states that they know. */
export function UiKit() {
  const styles = useStyles();
  // For the icons and the chevron, which take a colour as a prop. The other colours on this page
  // come from the components or from the styles below.
  const { colors } = useTheme();
  // Shared by several samples. `SwitchRow` sets it and the button of the fold flips it;
  // `ChoiceRow` only mirrors it, as its `onChoose` does nothing. It starts as true, so at first
  // the switch is on, the choice is chosen, the fold is open and its button reads 收起. After one
  // press all four have changed, and the button reads 展开. The two single `Switch` samples are
  // fixed and take no part.
  const [isOn, setOn] = useState(true);
  // The type names both values, so a choice in the segments with any other `value` would be
  // refused by the compiler. The state starts with `day`, and 今天 is the segment chosen at first.
  const [range, setRange] = useState<'day' | 'week'>('day');
  // `tell` takes the message, `toast` is what has to be drawn. Both come from the same call and
  // belong together: a `tell` from a second call would not reach this `toast`.
  const { tell, toast } = useToast();
  // The icons are listed from the keys of `iconShapes`, so a new shape appears here without
  // further work; the cast is needed because `Object.keys` promises only strings. Variants and
  // tones are written out by hand instead, and a new one has to be added to its list. With `as
  // const` each name keeps its literal type, which the props of `Text` ask for. The toast stands
  // last, after the windows.
  return (
    <ScrollView style={styles.page} contentContainerStyle={styles.content}>
      <TopBar title="TopBar" back={{ label: '返回', onPress: nothing }} />
      <Piece name="Text">
        {(['hero', 'heading', 'title', 'reading', 'body', 'label', 'line', 'caption', 'tiny'] as const).map((variant) => (
          <Text key={variant} variant={variant}>
            与家里电脑协同 {variant}
          </Text>
        ))}
        {(['quiet', 'faint', 'accent', 'ok', 'warn', 'danger'] as const).map((tone) => (
          <Text key={tone} tone={tone}>
            {tone}
          </Text>
        ))}
      </Piece>
      <Piece name="Button">
        <Button label="登 录" onPress={nothing} />
        <Button label="登录中…" busy onPress={nothing} />
        <Button kind="secondary" icon="refresh" label="secondary" onPress={nothing} />
        <Button kind="quiet" label="quiet" onPress={nothing} />
        <Button kind="plain" label="plain" onPress={nothing} />
        <Button kind="danger" label="danger" onPress={nothing} />
        <Button kind="secondary" size="small" label="small" onPress={nothing} />
      </Piece>
      <Piece name="Chip">
        <Chip onPress={nothing}>
          <Icon name="cpu" size={16} color={colors.accentBright} />
          <Text variant="label">tidewater-3</Text>
        </Chip>
      </Piece>
      <Piece name="FriendButton">
        <FriendButton title="刷新" onPress={nothing} />
        <FriendButton title="收到的" selected onPress={nothing} />
        <FriendButton title="备注" busy onPress={nothing} />
        <FriendButton title="删除" disabled onPress={nothing} />
      </Piece>
      <Piece name="IconButton">
        <IconButton icon="refresh" label="刷新" onPress={nothing} />
        <IconButton icon="refresh" label="刷新" busy onPress={nothing} />
        <IconButton icon="trash" label="删除" disabled onPress={nothing} />
      </Piece>
      <Piece name="Switch, TickBox, StatusDot, Tag, Spinner, Chevron, RowIcon, InitialDisc">
        <Switch on />
        <Switch on={false} />
        <TickBox ticked />
        <TickBox ticked={false} />
        <StatusDot tone="quiet" />
        <StatusDot tone="ok" />
        <Tag text="3" />
        <Tag text="当前" tone="accent" />
        <Tag text="已启用" tone="ok" />
        <Tag text="待确认" tone="warn" />
        <Spinner />
        <Chevron open={false} size={18} color={colors.text3} />
        <RowIcon name="monitor" />
        <RowIcon name="monitor" large />
        <InitialDisc name="晓禾" size={40} />
      </Piece>
      <Piece name="Segments">
        <Segments
          label="时间"
          choices={[
            { value: 'day', label: '今天' },
            { value: 'week', label: '近 7 天' },
          ]}
          chosen={range}
          onChoose={setRange}
        />
      </Piece>
      <Piece name="TextField">
        <TextField label="手机号" icon="smartphone" placeholder="请输入 11 位手机号" />
        <SearchField name="搜索模型" />
      </Piece>
      <Piece name="NoteBox">
        <NoteBox kind="ok" text="验证码已发送" />
        <NoteBox kind="notice" text="订单正在处理，请稍候" />
        <NoteBox kind="error" text="订单状态查询中断" hint="若已完成支付，余额稍后会更新。">
          <Button kind="secondary" size="small" label="重试" onPress={nothing} />
        </NoteBox>
      </Piece>
      <SectionTitle title="SectionTitle" />
      <RowNote icon="wifi-off" text="RowNote" />
      <RowGroup>
        <ListRow first icon="monitor" title="ListRow" subtitle="macOS · 在线" onPress={nothing} />
        <ListRow icon="monitor" title="ListRow" subtitle="Windows · 离线" onPress={nothing} disabled />
        <ListRow icon="activity" title="ListRow" right={<Text tone="quiet">12 MB</Text>} />
        <LinkRow icon="music" title="LinkRow" value="木琴" onPress={nothing} />
        <SwitchRow icon="volume" title="SwitchRow" spoken="提示音" on={isOn} onTurn={setOn} />
        <ChoiceRow label="ChoiceRow" hint="屏幕关闭后照常工作" chosen={isOn} onChoose={nothing} />
      </RowGroup>
      <Card label="卡片">
        <Text variant="title">Card</Text>
        <PathText path="/Users/xiaohe/code/lantern-shop/assets/pictures/moon-rabbit/final" />
      </Card>
      <Piece name="SpeechBubble">
        <SpeechBubble isOwn={false}>
          <Text>灯笼到了吗？</Text>
        </SpeechBubble>
        <SpeechBubble isOwn>
          <Text>周四补货。</Text>
        </SpeechBubble>
      </Piece>
      <Piece name="Fold, useToast">
        <Button
          kind="secondary"
          label={isOn ? '收起' : '展开'}
          onPress={() => {
            // Reads the value of the current render, which is enough for one change per press. The
            // label and the fold follow from it together.
            setOn(!isOn);
            // Comes with each press, whether the fold opens or closes.
            tell('好了');
          }}
        />
        <Fold open={isOn}>
          <Text tone="quiet">只有看得见的时候才在这里。</Text>
        </Fold>
      </Piece>
      <Piece name="Icon">
        {(Object.keys(iconShapes) as IconName[]).map((name) => (
          <Icon key={name} name={name} color={colors.text1} />
        ))}
      </Piece>
      <Piece name="ScreenState">
        <ScreenState kind="error" title="账单加载失败" details="请检查网络后重试。" action={{ label: '重试', onPress: nothing }} />
      </Piece>
      <View style={styles.window}>
        <DialogCard label="DialogCard">
          <Text variant="title">DialogCard</Text>
        </DialogCard>
      </View>
      <View style={styles.window}>
        <Sheet title="Sheet" dismiss={{ label: '关闭', onPress: nothing }}>
          <Text tone="quiet">SheetModal 把它放到所有页面之上。</Text>
        </Sheet>
      </View>
      {toast}
    </ScrollView>
  );
}

/**
 * A caption with its samples below, which flow from left to right and wrap. The name is free text:
 * one piece may cover several components, as the one from `Switch` to `InitialDisc` does. A
 * component that should fill the width is better placed outside, as the children are laid out in a
 * row here.
 */
function Piece({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  // Calls the same hook as `UiKit`, so the styles need not be handed down as props.
  const styles = useStyles();
  return (
    <View style={styles.piece}>
      <Text variant="caption" tone="faint" style={styles.name}>
        {name}
      </Text>
      {children}
    </View>
  );
}

/**
 * The name takes the full width of a wrapping row, which pushes the samples onto the lines below
 * it; without that they would begin beside the caption. A window is 260 high and cuts off what
 * goes beyond, so that the dialog card and the sheet stay in their frame and do not cover the
 * neighbouring samples.
 */
const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
  content: { padding: spacing.lg, gap: spacing.md },
  piece: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.md },
  name: { width: '100%', marginTop: spacing.md },
  window: { height: 260, overflow: 'hidden' },
}));
