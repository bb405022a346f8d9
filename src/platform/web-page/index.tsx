// The system's web view. Android tells of a load at every step inside a page, so nothing here asks for loads: a new document shows
// itself by what it asks its site for.
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { WebView } from 'react-native-webview';
import { appState } from '../app-state';
import { clock } from '../clock';
import { createIntake, PAGE_FLOOD } from './intake';
import { isOwnAddress } from './own-address';
import type { WebPage as Page } from './port';

/** A page that is gone again so soon after the last time would go each time, and take all others along. */
const SOON_MS = 10_000;

export const WebPage: Page = ({ origin, path, plays = false, selectionMenu, onPage, onMessage, onSelectionEntry, onFailure }) => {
  /** A view is never used again once its process has ended or a stranger was in it. */
  const [mounting, setMounting] = useState(0);
  const view = useRef<WebView>(null);
  const tellPage = useEffectEvent(onPage);
  const goneAt = useRef(-Infinity);
  const [mayGoOn] = useState(() => createIntake(clock));
  const isOwn = (url: string) => isOwnAddress(origin, url);
  const mountAnew = () => {
    setMounting((count) => count + 1);
  };
  useEffect(() => {
    tellPage({
      run(script) {
        view.current?.injectJavaScript(`if(location.origin===${JSON.stringify(origin)}){${script}}true;`);
      },
    });
    return () => {
      tellPage(null);
    };
  }, [origin, mounting]);
  return (
    <WebView
      key={`${origin} ${mounting}`}
      ref={view}
      source={{ uri: origin + path }}
      style={styles.page}
      // Any other list hands refused addresses to the system, and there they open.
      originWhitelist={everywhere}
      onShouldStartLoadWithRequest={({ url }) => isOwn(url)}
      onLoadStart={({ nativeEvent: { url } }) => {
        // The system does not wait long for our word on an address.
        if (!isOwn(url)) mountAnew();
      }}
      onRenderProcessGone={() => {
        const before = goneAt.current;
        goneAt.current = clock.monotonic();
        if (goneAt.current - before < SOON_MS) onFailure(undefined, 'page_crashed');
        else mountAnew();
      }}
      onMessage={({ nativeEvent: { url, data } }) => {
        // Timers rest while the app is away, and so does whoever might want to leave the page.
        if (appState.current() === 'active' && !mayGoOn(data.length)) onFailure(undefined, PAGE_FLOOD);
        else if (isOwn(url)) onMessage(data);
      }}
      onError={({ nativeEvent: { url, code, description } }) => {
        if (isOwn(url)) onFailure(code, description);
      }}
      {...(selectionMenu.length === 0 ? {} : { menuItems: [...selectionMenu] })}
      onCustomMenuSelection={({ nativeEvent: { key, selectedText } }) => {
        onSelectionEntry(key, selectedText);
      }}
      {...(plays && { mediaPlaybackRequiresUserAction: false, allowsInlineMediaPlayback: true, allowsFullscreenVideo: true })}
      domStorageEnabled={false}
      setSupportMultipleWindows={false}
      renderError={nothing}
      allowFileAccess={false}
    />
  );
};

const everywhere = ['*'];
const nothing = () => <></>;

// Until the page has drawn, what lies behind it is seen.
const styles = StyleSheet.create({ page: { flex: 1, backgroundColor: 'transparent' } });
