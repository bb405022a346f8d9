import { Asset } from 'expo-asset';
import { useEffect, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { WebView } from 'react-native-webview';
import katexCss from '../../../assets/rich-render/katex-css.txt';
import mermaidEngine from '../../../assets/rich-render/mermaid-engine.txt';
import { files } from '../files';
import { drawingPage } from './page';
import {
  DIAGRAM_GROUND,
  FIRST_HEIGHT,
  FORMULA_SIZE,
  type Drawing as Draw,
  type DrawingProps,
  type FormulasStandInText,
  type PrepareDiagrams,
} from './port';

/** A web view cannot stand within a text. */
export const formulasStandInText: FormulasStandInText = false;

const texts = new Map<number, Promise<string>>();

/** One of the texts that came with the app, read once. */
function loadEngineText(asset: number): Promise<string> {
  const known = texts.get(asset);
  if (known !== undefined) return known;
  const text = Asset.fromModule(asset)
    .downloadAsync()
    .then(({ localUri, uri }) => files.readText(localUri ?? uri));
  texts.set(asset, text);
  return text;
}

export const prepareDiagrams: PrepareDiagrams = () => void loadEngineText(mermaidEngine).catch(() => undefined);

const MOST_KEPT = 300;

function keep<Value>(kept: Map<string, Value>, key: string, value: Value): void {
  kept.set(key, value);
  for (const oldest of kept.keys()) if (kept.size > MOST_KEPT) kept.delete(oldest);
}

/** A message that comes back into sight is as high as before, or the page would move. */
const heights = new Map<string, number>();
/** Diagrams as they were drawn, by their source. */
const diagrams = new Map<string, string>();

async function pageOf({ kind, source, color }: DrawingProps): Promise<string> {
  const place = kind === 'formula' ? ({ padding: '0 2px', margin: '0' } as const) : ({ padding: '8px', margin: '0 auto' } as const);
  const look = { color, size: FORMULA_SIZE, ...place, ground: 'transparent' };
  if (kind === 'diagram') {
    const drawn = diagrams.get(source);
    return drawingPage(drawn === undefined ? { engine: await loadEngineText(mermaidEngine), source } : { drawn }, {
      ...look,
      ground: DIAGRAM_GROUND,
    });
  }
  const [{ setFormula }, sheet] = await Promise.all([import('./set-formula'), loadEngineText(katexCss)]);
  return drawingPage({ drawn: setFormula(source, kind === 'display') }, { ...look, sheet });
}

export const Drawing: Draw = ({ kind, source, color, until }) => {
  const { width } = useWindowDimensions();
  const place = JSON.stringify([kind, source, color, Math.round(width)]);
  const [told, setTold] = useState<number>();
  const [page, setPage] = useState<string>();
  const [losses, setLosses] = useState(0);
  useEffect(() => {
    let isWanted = true;
    pageOf({ kind, source, color }).then(
      (text) => {
        if (isWanted) setPage(text);
      },
      () => undefined,
    );
    return () => {
      isWanted = false;
    };
  }, [kind, source, color, losses]);
  const hear = (text: string) => {
    if (text.startsWith('<svg')) keep(diagrams, source, text);
    const height = Math.ceil(Number(text));
    if (!(height > 0)) return;
    keep(heights, place, height);
    setTold(height);
  };
  const height = told ?? heights.get(place);
  // What stands there meanwhile covers the page, which needs its width to tell how high it is.
  const isCovered = height === undefined && until !== undefined;
  return (
    <View style={[styles.place, !isCovered && { height: height ?? FIRST_HEIGHT[kind] }]}>
      {isCovered && until}
      {page !== undefined && (
        <WebView
          source={{ html: page }}
          originWhitelist={nowhere}
          scrollEnabled={false}
          showsVerticalScrollIndicator={false}
          showsHorizontalScrollIndicator={false}
          allowFileAccess={false}
          domStorageEnabled={false}
          containerStyle={isCovered && styles.behind}
          style={styles.page}
          onMessage={({ nativeEvent }) => {
            hear(nativeEvent.data);
          }}
          onRenderProcessGone={() => {
            // The pages of an app go all at once, most often behind other apps. One that was not drawn yet may be to blame.
            setPage(undefined);
            if (heights.has(place)) setLosses((count) => count + 1);
          }}
        />
      )}
    </View>
  );
};

const nowhere = ['about:blank'];

const styles = StyleSheet.create({
  place: { overflow: 'hidden', pointerEvents: 'none' },
  behind: { position: 'absolute', left: 0, right: 0, height: 1, opacity: 0 },
  page: { backgroundColor: 'transparent' },
});
