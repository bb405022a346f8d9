import { ScrollView, View } from 'react-native';
import { Button } from '../../src/components/ui/Button';
import { Icon } from '../../src/components/ui/Icon';
import { iconShapes, type IconName } from '../../src/components/ui/icon-shapes';
import { NoteBox } from '../../src/components/ui/NoteBox';
import { ListRow } from '../../src/components/ui/rows/ListRow';
import { ScreenState } from '../../src/components/ui/ScreenState';
import { Spinner } from '../../src/components/ui/Spinner';
import { Text } from '../../src/components/ui/Text';
import { TextField } from '../../src/components/ui/TextField';
import { TopBar } from '../../src/components/ui/TopBar';
import { useTheme } from '../../src/theme/AppThemeProvider';
import { makeStyles } from '../../src/theme/make-styles';

const nothing = () => undefined;

/** Every piece of the kit, in the states it knows. */
export function UiKit() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <ScrollView style={styles.page} contentContainerStyle={styles.content}>
      <TopBar title="组件" back={{ label: '返回', onPress: nothing }} />
      {(['hero', 'heading', 'title', 'body', 'label', 'caption'] as const).map((variant) => (
        <Text key={variant} variant={variant}>
          与家里电脑协同 {variant}
        </Text>
      ))}
      <View style={styles.row}>
        {(['quiet', 'faint', 'accent', 'ok', 'warn', 'danger'] as const).map((tone) => (
          <Text key={tone} tone={tone}>
            {tone}
          </Text>
        ))}
      </View>
      <Button label="登 录" onPress={nothing} />
      <Button label="登录中…" busy onPress={nothing} />
      <View style={styles.row}>
        <Button kind="secondary" icon="refresh" label="刷新" onPress={nothing} />
        <Button kind="quiet" label="查看" onPress={nothing} />
        <Button kind="danger" label="退出" onPress={nothing} />
        <Spinner />
      </View>
      <NoteBox kind="ok" text="验证码已发送" />
      <NoteBox kind="notice" text="订单正在处理，请稍候" />
      <NoteBox kind="error" text="订单状态查询中断" hint="若已完成支付，余额稍后会更新。">
        <Button kind="secondary" size="small" label="重试" onPress={nothing} />
      </NoteBox>
      <TextField label="手机号" icon="smartphone" placeholder="请输入 11 位手机号" />
      <View style={styles.group}>
        <ListRow first icon="monitor" title="书房的电脑" subtitle="macOS · 在线" onPress={nothing} />
        <ListRow icon="monitor" title="旧笔记本" subtitle="Windows · 离线" onPress={nothing} disabled />
        <ListRow icon="activity" title="只显示" right={<Text tone="quiet">12 MB</Text>} />
      </View>
      <View style={styles.row}>
        {(Object.keys(iconShapes) as IconName[]).map((name) => (
          <Icon key={name} name={name} color={colors.text1} />
        ))}
      </View>
      <ScreenState kind="error" title="账单加载失败" details="请检查网络后重试。" action={{ label: '重试', onPress: nothing }} />
    </ScrollView>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
  content: { padding: spacing.lg, gap: spacing.md },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.md },
  group: { borderRadius: radius.xl, overflow: 'hidden', backgroundColor: colors.bgPanel },
}));
