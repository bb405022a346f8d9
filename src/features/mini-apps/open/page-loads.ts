// The documents of a mini app's page, one after another. Each loads a script made for it, and so does every frame within the page, but
// only the page itself can talk to the phone. So the document that has spoken last is the page's, and those before it are gone.
import type { Random } from '../../../../lib/random';
import type { PageDocument } from './page-document';

interface LivePage extends PageDocument {
  /** Stands before everything that the document says, so that no other site within the page can speak for it. */
  readonly key: string;
  hasLoaded: boolean;
}

interface PageLoadsDeps {
  readonly random: Random;
  /** In whatever stands in the view now. */
  readonly run: (script: string) => void;
  readonly came: () => void;
  readonly went: (document: PageDocument) => void;
}

/** A page and its frames may ask for so many scripts before the page has said its first word. */
const MOST_SILENT = 64;

let last = 0;

export function createPageLoads({ random, run, came, went }: PageLoadsDeps) {
  let page: LivePage | undefined;
  let silent: readonly LivePage[] = [];

  /** What is silent may be the next page: it begins before this one goes. */
  const retire = () => {
    const gone = page;
    page = undefined;
    if (gone !== undefined) went(gone);
  };
  return {
    page: () => page,
    begin(): LivePage {
      const own: LivePage = {
        number: ++last,
        key: Array.from({ length: 4 }, () => random().toString(36).slice(2)).join(''),
        hasLoaded: false,
        run(script) {
          if (page === own) run(`if(window.__orvoDocument===${own.number}){${script}}`);
        },
      };
      silent = [...silent, own].slice(-MOST_SILENT);
      return own;
    },
    /** Undefined for other sites within the page, and for documents of before. */
    speakerOf(text: string): LivePage | undefined {
      if (page !== undefined && text.startsWith(page.key)) return page;
      const next = silent.find(({ key }) => text.startsWith(key));
      if (next === undefined) return undefined;
      retire();
      silent = [];
      page = next;
      came();
      return next;
    },
    retire,
    /** The site of the page was closed. */
    end() {
      retire();
      silent = [];
    },
  };
}
