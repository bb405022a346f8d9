// A page of one component, for tests that press and type. Time stands still until a test moves it.
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, vi } from 'vitest';

const phone = { frame: { x: 0, y: 0, width: 390, height: 844 }, insets: { top: 0, right: 0, bottom: 0, left: 0 } };

/** Called once in a test file: each of its tests gets an empty page. */
export function createPage() {
  let root: Root;
  let place: HTMLElement;

  beforeEach(() => {
    vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
    vi.useFakeTimers();
    place = document.body.appendChild(document.createElement('div'));
    root = createRoot(place);
  });
  afterEach(() => {
    act(() => {
      root.unmount();
    });
    place.remove();
  });

  const page = {
    show(content: ReactNode): void {
      act(() => {
        root.render(<SafeAreaProvider initialMetrics={phone}>{content}</SafeAreaProvider>);
      });
    },
    /** What can be read, modals included. */
    text: (): string => document.body.textContent,
    all: (selector: string): readonly string[] => Array.from(document.body.querySelectorAll(selector), ({ textContent }) => textContent),
    /** By the name that a screen reader says. */
    named(name: string): HTMLElement {
      const element = document.body.querySelector<HTMLElement>(`[aria-label="${name}"]`);
      if (element === null) throw new Error(`nothing is called ${name}`);
      return element;
    },
    async press(name: string): Promise<void> {
      await act(async () => {
        page.named(name).click();
        await vi.advanceTimersByTimeAsync(0);
      });
    },
    async type(name: string, text: string): Promise<void> {
      await act(async () => {
        const input = page.named(name);
        Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, text);
        input.dispatchEvent(new Event('input', { bubbles: true }));
        await vi.advanceTimersByTimeAsync(0);
      });
    },
    /** Lets time pass, or only something happen that pages follow. */
    async after(change: number | (() => void)): Promise<void> {
      await act(async () => {
        if (typeof change === 'number') await vi.advanceTimersByTimeAsync(change);
        else change();
      });
    },
  };
  return page;
}
