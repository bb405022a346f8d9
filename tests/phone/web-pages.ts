// The pages in the app's web views. They run no script: the test plays the page, and the app hears what Android tells, in its order.
import { setTimeout as pause } from 'node:timers/promises';
import type { View } from './views';

/** How long Android waits for the app's word on an address. */
const ANSWER_MS = 250;

interface Order {
  readonly name: string;
  readonly values: readonly unknown[];
}

/** `call` is the package's own door for pages, past the views. */
export function createWebPages(call: (name: string, details: object) => void) {
  const orders = new Map<number, Order[]>();
  const answers = new Map<number, boolean>();
  let lastQuestion = 0;

  return {
    /** The app tells a view to do something. */
    order({ tag }: View, name: string, values: readonly unknown[]) {
      orders.set(tag, [...(orders.get(tag) ?? []), { name, values }]);
    },
    module: {
      isFileUploadSupported: () => Promise.resolve(true),
      shouldStartLoadWithLockIdentifier: (goes: boolean, question: number) => void answers.set(question, goes),
    },
    open(view: () => View, send: (view: View, event: string, details: object) => void) {
      const about = (url: string) => ({ url, loading: false, title: '', canGoBack: false, canGoForward: false });
      const toApp = (name: string, details: object) => {
        call(name, { messagingModuleName: view().props['messagingModuleName'], nativeEvent: details });
      };
      const load = (url: string) => {
        send(view(), 'topLoadingStart', { ...about(url), loading: true });
        send(view(), 'topLoadingProgress', { ...about(url), progress: 1 });
        send(view(), 'topLoadingFinish', about(url));
      };
      return {
        /** What the app gave the view: its address, scripts and rules. */
        props: () => view().props,
        /** What the app told the view to do, such as "injectJavaScript". */
        orders: () => orders.get(view().tag) ?? [],
        /** A document has come. Each step inside it, a fragment or a `replaceState`, tells the very same. */
        load,
        /** What the page hands to `ReactNativeWebView.postMessage`. */
        say(data: string, url = '') {
          toApp('onMessage', { ...about(url), data });
        },
        /** The page wants to go elsewhere, and does unless the app says no in time. */
        async goTo(url: string): Promise<boolean> {
          const lockIdentifier = ++lastQuestion;
          toApp('onShouldStartLoadWithRequest', { ...about(url), lockIdentifier });
          for (const start = performance.now(); performance.now() - start < ANSWER_MS && !answers.has(lockIdentifier);) await pause(5);
          const goes = answers.get(lockIdentifier) ?? true;
          if (goes) load(url);
          return goes;
        },
        /** The system has ended the process behind the pages. */
        end() {
          send(view(), 'topRenderProcessGone', { ...about(''), didCrash: false });
        },
      };
    },
  };
}
