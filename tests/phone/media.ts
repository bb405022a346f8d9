// The phone's camera, pickers, sounds and photo library, and the user who works them.
import { randomUUID } from 'node:crypto';
import { copyFileSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { codedError } from '../../lib/coded-error';
import { SharedObject, SharedRef } from './shared-object';

/** A file that the user takes. */
export interface Taken {
  readonly name: string;
  /** Empty: the app that has it does not know. */
  readonly mimeType: string;
  readonly bytes: string | Uint8Array;
  readonly width?: number;
  readonly height?: number;
  /** Of a video, in milliseconds. */
  readonly duration?: number;
  /** The app that shares it has not let this one read it. */
  readonly isSecret?: boolean;
}

/** What the user does outside the app, and what becomes of it. The same object may be handed to the next start. */
export interface Surroundings {
  /** What the user takes each time that the app asks for pictures, a photo or files. Without any the user goes back. */
  readonly picks: (readonly Taken[])[];
  /** What the system does behind the camera, which ends the app. */
  behindCamera?: () => void;
  /** What another app hands over to this one. The next delivery takes the place of the last. */
  readonly shared: Taken[];
  /** What the user does while it is copied. */
  whileCopying?: (() => void) | undefined;
  /** Where files of other apps lie, by the addresses under which this one may read them. */
  readonly offered: Map<string, string>;
  /** The addresses of what this app has handed to others. */
  readonly given: string[];
  /** The phone has no room for anything large. */
  isFull?: boolean;
  /** What the user does not allow. */
  readonly refused: Set<'camera' | 'microphone' | 'photos'>;
  /** The addresses of what the app has put into the photo library. */
  readonly photos: string[];
  /** The addresses of the sounds that were heard. */
  readonly played: string[];
  /** What the phone copied on the thread that draws. With a large file the whole app stands still. */
  readonly frozenBy: string[];
  /** Players that are there. Each answers the buttons of the headphones until it is released. */
  readonly players: Set<unknown>;
}

export const createSurroundings = (): Surroundings => ({
  picks: [],
  shared: [],
  offered: new Map(),
  given: [],
  refused: new Set(),
  photos: [],
  played: [],
  frozenBy: [],
  players: new Set(),
});

export interface MediaOptions {
  readonly surroundings: Surroundings;
  /** Where the phone keeps what may be deleted. */
  readonly cache: string;
  readonly give: (value: unknown) => unknown;
  /** Another app is in front for a moment. */
  readonly goAside: () => Promise<void>;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

export function createMedia({ surroundings, cache, give, goAside }: MediaOptions): Readonly<Record<string, object>> {
  const { picks, shared, offered, given, refused, photos, played, frozenBy, players } = surroundings;
  const allowed = new Set<string>();
  /** Of every picture and video that this phone has handed out. */
  const sizes = new Map<string, Size>();

  const place = (folder: string, ending: string) => {
    mkdirSync(join(cache, folder), { recursive: true });
    return join(cache, folder, `${randomUUID()}${ending}`);
  };
  const keep = (folder: string, { name, bytes, width = 0, height = 0 }: Taken) => {
    const path = place(folder, extname(name));
    writeFileSync(path, bytes);
    const uri = pathToFileURL(path).href;
    sizes.set(uri, { width, height });
    return uri;
  };

  const copyWhileFrozen = (file: Taken) => {
    frozenBy.push(file.name);
    return keep('DocumentPicker', file);
  };
  const offer = (file: Taken) => {
    const address = `content://documents/${randomUUID()}`;
    offered.set(address, fileURLToPath(keep('others', file)));
    return address;
  };

  const permission = (what: 'camera' | 'microphone' | 'photos') => {
    const answer = () => {
      const granted = allowed.has(what);
      return { granted, canAskAgain: true, expires: 'never', status: granted ? 'granted' : 'undetermined' };
    };
    return {
      get: () => Promise.resolve(answer()),
      async ask() {
        // The question is a window of the system's, and the app behind it is not in front.
        if (!allowed.has(what)) await goAside();
        if (!refused.has(what)) allowed.add(what);
        return answer();
      },
    };
  };
  const [camera, microphone, library] = [permission('camera'), permission('microphone'), permission('photos')];

  const pictures = (taken: readonly Taken[] = []) => {
    const assets = taken.map((file) => ({
      uri: keep('ImagePicker', file),
      assetId: null,
      type: file.mimeType.split('/')[0],
      width: file.width ?? 0,
      height: file.height ?? 0,
      fileName: file.name,
      fileSize: Buffer.byteLength(file.bytes),
      mimeType: file.mimeType,
      duration: file.duration ?? null,
    }));
    return assets.length === 0 ? { canceled: true, assets: null } : { canceled: false, assets };
  };
  const pickPictures = async () => {
    await goAside();
    const taken = picks.shift();
    if (surroundings.isFull === true && taken !== undefined) {
      // What it had copied by then stays.
      for (const file of taken) keep('ImagePicker', file);
      throw codedError('ERR_UNEXPECTED');
    }
    return pictures(taken);
  };

  const payload = ({ name, mimeType, isSecret = false }: Taken) => ({
    value: `content://mail/${encodeURIComponent(name)}`,
    shareType: /^(text|image|audio|video)\//.exec(mimeType)?.[1] ?? 'file',
    mimeType: isSecret ? '*/*' : mimeType,
  });
  const resolved = (file: Taken) => {
    const { value, mimeType, ...rest } = payload(file);
    const path = place('expo-sharing', file.name);
    if (file.isSecret !== true && surroundings.isFull !== true) writeFileSync(path, file.bytes);
    return {
      ...rest,
      value,
      mimeType,
      // As Java writes it: one stroke, and letters of any script.
      contentUri: `file:${path.replace(/[% #?]/g, encodeURIComponent)}`,
      contentMimeType: mimeType,
      contentSize: file.isSecret === true ? null : Buffer.byteLength(file.bytes),
      originalName: file.name,
    };
  };

  class Picture extends SharedRef {
    readonly width: number;
    readonly height: number;
    private readonly source: string;

    constructor(source: string, { width, height }: Size) {
      super();
      this.source = source;
      this.width = width;
      this.height = height;
    }
    /** The same bytes: nothing here can read a picture. */
    saveAsync({ format = 'jpeg' }: { format?: string }) {
      const path = place('ImageManipulator', `.${format}`);
      copyFileSync(fileURLToPath(this.source), path);
      const saved = { uri: pathToFileURL(path).href, width: this.width, height: this.height };
      sizes.set(saved.uri, saved);
      return Promise.resolve(saved);
    }
  }
  const GivenPicture = give(Picture) as typeof Picture;
  class Manipulation extends SharedObject {
    private readonly source: string;
    private size: Size;

    constructor(source: string) {
      super();
      this.source = source;
      this.size = sizes.get(source) ?? { width: 0, height: 0 };
    }
    resize({ width, height }: Partial<Size>) {
      const { width: oldWidth, height: oldHeight } = this.size;
      const scale = width === undefined ? (height ?? oldHeight) / oldHeight : width / oldWidth;
      this.size = { width: width ?? Math.round(oldWidth * scale), height: height ?? Math.round(oldHeight * scale) };
      return this;
    }
    renderAsync() {
      return Promise.resolve(new GivenPicture(this.source, this.size));
    }
  }
  const GivenManipulation = give(Manipulation) as typeof Manipulation;

  /** Every sound is over at once. */
  class AudioPlayer extends SharedObject {
    private readonly sound: string;

    constructor(source: { readonly uri: string }) {
      super();
      this.sound = source.uri;
      players.add(this);
    }
    play() {
      played.push(this.sound);
      setTimeout(() => {
        this.emit('playbackStatusUpdate', give({ didJustFinish: true }));
      });
    }
    seekTo() {
      return Promise.resolve();
    }
    replace() {
      // Nothing of ours plays a second sound with it.
    }
    setPlaybackRate() {
      // Nor at another speed.
    }
    remove() {
      // Only forgets it; it lives on until it is released.
    }
    override release() {
      players.delete(this);
    }
  }

  class AudioRecorder extends SharedObject {
    uri = '';
    private since: number | undefined;

    async prepareToRecordAsync() {
      if (!allowed.has('microphone')) throw codedError('ERR_AUDIO_PERMISSIONS');
      const path = place('Audio', '.m4a');
      writeFileSync(path, '');
      this.uri = pathToFileURL(path).href;
      // The microphone takes its time.
      await pause(200);
    }
    get isRecording() {
      return this.since !== undefined;
    }
    record() {
      if (this.uri !== '') this.since = performance.now();
    }
    getStatus() {
      const durationMillis = this.since === undefined ? 0 : Math.round(performance.now() - this.since);
      return { canRecord: this.uri !== '', isRecording: this.isRecording, durationMillis, metering: -30, url: this.uri };
    }
    stop() {
      if (this.isRecording) writeFileSync(fileURLToPath(this.uri), 'spoken words');
      this.since = undefined;
      setTimeout(() => {
        this.emit('recordingStatusUpdate', give({ isFinished: true, hasError: false }));
      });
      return Promise.resolve();
    }
  }

  return {
    ExpoAudio: {
      AudioPlayer,
      AudioRecorder,
      setAudioModeAsync: () => Promise.resolve(),
      getRecordingPermissionsAsync: microphone.get,
      requestRecordingPermissionsAsync: microphone.ask,
    },
    ExpoCamera: { getCameraPermissionsAsync: camera.get, requestCameraPermissionsAsync: camera.ask },
    ExpoDocumentPicker: {
      async getDocumentAsync({ copyToCacheDirectory }: { copyToCacheDirectory: boolean }) {
        await goAside();
        const assets = (picks.shift() ?? []).map((file) => ({
          uri: copyToCacheDirectory ? copyWhileFrozen(file) : offer(file),
          name: file.name,
          // Other apps need not know either.
          size: file.mimeType === '' ? null : Buffer.byteLength(file.bytes),
          mimeType: file.mimeType === '' ? null : file.mimeType,
          lastModified: Date.now(),
        }));
        return assets.length === 0 ? { canceled: true, assets: null } : { canceled: false, assets };
      },
    },
    ExpoImageManipulator: {
      Context: GivenManipulation,
      Image: GivenPicture,
      manipulate: (source: string) => new GivenManipulation(source),
    },
    ExpoMediaLibrary: {
      getPermissionsAsync: library.get,
      requestPermissionsAsync: library.ask,
      saveToLibraryAsync(uri: string) {
        photos.push(uri);
        return Promise.resolve();
      },
    },
    ExponentImagePicker: {
      getCameraPermissionsAsync: camera.get,
      requestCameraPermissionsAsync: camera.ask,
      getMediaLibraryPermissionsAsync: library.get,
      requestMediaLibraryPermissionsAsync: library.ask,
      async launchCameraAsync() {
        const photo = place('ImagePicker', '.jpeg');
        writeFileSync(photo, '');
        const { behindCamera } = surroundings;
        if (behindCamera === undefined) {
          const taken = await pickPictures();
          rmSync(photo);
          return taken;
        }
        behindCamera();
        writeFileSync(photo, picks.shift()?.[0]?.bytes ?? '');
        return new Promise(() => undefined);
      },
      launchImageLibraryAsync: pickPictures,
      // It remembers what was taken when the screen alone had ended, not the app.
      getPendingResultAsync: () => Promise.resolve(null),
    },
    ExpoSharing: {
      shareAsync(uri: string) {
        given.push(uri);
        return Promise.resolve();
      },
      getSharedPayloads: () => give(shared.map(payload)),
      async getResolvedSharedPayloadsAsync() {
        const copies = shared.map(resolved);
        surroundings.whileCopying?.();
        return Promise.resolve(give(copies));
      },
      clearSharedPayloads() {
        shared.length = 0;
      },
    },
    ExpoVideoThumbnails: {
      getThumbnail(source: string) {
        const video = sizes.get(source);
        if (video === undefined) return Promise.reject(codedError('E_VIDEO_THUMBNAILS'));
        return Promise.resolve({
          uri: keep('VideoThumbnails', { ...video, name: `${basename(source)}.jpg`, mimeType: 'image/jpeg', bytes: 'one frame' }),
          ...video,
        });
      },
    },
  };
}
