/** The files that a phone can open, by file extension. */

interface FileKind {
  kind: 'image' | 'video' | 'model';
  mime: string;
  /** Bytes that identify the file type, each with its position in the file. */
  magic: [at: number, text: string][];
}

const jpeg: FileKind = { kind: 'image', mime: 'image/jpeg', magic: [[0, '\xff\xd8']] };

export const FILE_KINDS: Readonly<Partial<Record<string, FileKind>>> = {
  png: { kind: 'image', mime: 'image/png', magic: [[0, '\x89PNG']] },
  jpg: jpeg,
  jpeg,
  webp: {
    kind: 'image',
    mime: 'image/webp',
    magic: [
      [0, 'RIFF'],
      [8, 'WEBP'],
    ],
  },
  mp4: { kind: 'video', mime: 'video/mp4', magic: [[4, 'ftyp']] },
  webm: { kind: 'video', mime: 'video/webm', magic: [[0, '\x1a\x45\xdf\xa3']] },
  glb: { kind: 'model', mime: 'model/gltf-binary', magic: [[0, 'glTF']] },
};

export function phoneKind(file: string): FileKind | undefined {
  const ending = file.split('.').at(-1)!.toLowerCase();
  return Object.hasOwn(FILE_KINDS, ending) ? FILE_KINDS[ending] : undefined;
}

/** Whether the file's content matches its extension. */
export function isOfKind(bytes: Uint8Array, { magic }: FileKind): boolean {
  return (
    bytes.length >= 12 &&
    magic.every(([at, text]) => [...text].every((char, i) => bytes[at + i] === char.charCodeAt(0)))
  );
}
