export interface RemotePictureProps {
  readonly address: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly onError: () => void;
}
