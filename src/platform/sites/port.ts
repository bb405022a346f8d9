/** A file as a site has it. Of a large one only what is asked for is read. */
export interface Served {
  readonly size: number;
  /** Without one the page looks for itself. */
  readonly mime?: string;
  bytes(offset: number, length: number): Promise<Uint8Array>;
}

/** Answers what lies under a path, which begins with "/"; null for nothing. */
export type ReadSite = (path: string) => Promise<Served | null>;

interface Site {
  /** For pages: each site is an origin of its own, so none reaches into another or into the app. */
  readonly origin: string;
  /** For the phone's own image views and players, which do not know such host names. In the browser for frames only. */
  readonly media: string;
  /** What is asked for afterwards is not there. */
  close(): void;
}

/** Serves what `read` finds under an address that nobody can guess, until it is closed. */
export interface Sites {
  /** `first` names the page that is about to be shown, and what it asks for first: these may be read before it asks. */
  open(read: ReadSite, first?: readonly string[]): Promise<Site>;
  /** One may be wanted soon. */
  prepare(): void;
}
