import { readFileSync } from 'node:fs';
import { SITE } from '../../base/core/maker.js';
import { isRecord } from '../../base/core/result.js';
import type { ModelIo } from '../core/jobs.js';

/**
 * The only files that the photo AI may download. Each one is pinned: the list has its exact size and SHA-256, so a
 * file that was changed on its server is never used.
 */

export interface AiPackFile {
  name: string;
  /** Null if the file isn't pinned yet. It can't be downloaded then. */
  size: number | null;
  sha256: string | null;
  /** The file's name on the mirror at `ownerBase`. */
  owner?: string;
  urls: string[];
}

export interface AiPack {
  kind: 'runtime' | 'model';
  task?: 'cutout' | 'enlarge';
  label: string;
  licence: string;
  licenceUrl: string;
  source: string;
  /** The module to import. Only runtimes have one. */
  entry?: string;
  io?: ModelIo;
  files: AiPackFile[];
}

const ALLOWED_LICENCES = [
  'MIT',
  'Apache-2.0',
  'BSD-3-Clause',
  'BSD-2-Clause',
  'MPL-2.0',
  'Unlicense',
  'CC0-1.0',
];
const NPM = ['cdn.jsdelivr.net', 'unpkg.com'];
const HUGGING_FACE = 'huggingface.co';
const GITHUB = 'github.com';
const ALLOWED_HOSTS = [...NPM, HUGGING_FACE, GITHUB];
/** Models that seem to be free, but have a license that doesn't allow their use here. */
const NOT_FREE = /bria|rmbg-?(1\.4|2)|robustvideomatting|upscayl|ultrasharp/i;
const NAME_RE = /^[a-z0-9][a-z0-9._-]{0,80}$/i;
const SHA256 = /^[0-9a-f]{64}$/;
const OWNER_BASES = [
  /^https:\/\/huggingface\.co\/[\w.-]+\/[\w.-]+\/resolve\/[0-9a-f]{40}\/$/,
  /^https:\/\/github\.com\/[\w.-]+\/[\w.-]+\/releases\/download\/[\w.-]+\/$/,
];

export const ownerBaseOk = (base: unknown): boolean =>
  typeof base === 'string' && OWNER_BASES.some((form) => form.test(base));

function linkProblem(link: unknown): string | null {
  const url = typeof link === 'string' && URL.canParse(link) ? new URL(link) : null;
  if (url?.protocol !== 'https:' || !ALLOWED_HOSTS.includes(url.host))
    return `host not allowed: ${String(link)}`;
  if (url.href.toLowerCase().includes(new URL(SITE).hostname)) return 'never from our own site';
  if (url.host === HUGGING_FACE && !/\/resolve\/[0-9a-f]{40}\//.test(url.pathname))
    return 'Hugging Face links must be pinned to a commit';
  if (url.host === GITHUB && !url.pathname.includes('/releases/download/'))
    return 'GitHub links must be release downloads';
  if (NPM.includes(url.host) && !/@\d+\.\d+\.\d+\//.test(url.pathname))
    return 'npm links need an exact version';
  return null;
}

function fileProblems(file: Record<string, unknown>): string[] {
  const { name, size, sha256, owner, urls } = file;
  const found: string[] = [];
  if (!NAME_RE.test(String(name))) found.push(`file name ${String(name)}`);
  if (sha256 !== null && !SHA256.test(String(sha256))) found.push(`${String(name)}: sha256`);
  if (sha256 && !(Number.isInteger(size) && Number(size) > 0)) found.push(`${String(name)}: size`);
  if (owner !== undefined && !NAME_RE.test(String(owner))) found.push(`${String(name)}: owner name`);
  if (!Array.isArray(urls)) return [...found, `${String(name)}: urls`];
  const links = urls.map(linkProblem).filter((problem) => problem !== null);
  return [...found, ...links.map((problem) => `${String(name)}: ${problem}`)];
}

function packProblems(id: string, pack: unknown): string[] {
  if (!isRecord(pack)) return ['no files'];
  const found: string[] = [];
  const files = Array.isArray(pack.files) ? pack.files.filter(isRecord) : [];
  if (!/^[a-z0-9-]{2,30}$/.test(id)) found.push('bad id');
  if (pack.kind !== 'runtime' && pack.kind !== 'model') found.push('kind');
  if (!ALLOWED_LICENCES.includes(String(pack.licence)))
    found.push(`licence ${String(pack.licence)} is not allowed`);
  if (![pack.licenceUrl, pack.source].every((link) => String(link).startsWith('https://')))
    found.push('licenceUrl/source');
  if (NOT_FREE.test(JSON.stringify(pack))) found.push("refers to a model whose licence isn't allowed");
  if (pack.kind === 'runtime' && !files.some((file) => file.name === pack.entry))
    found.push('entry file missing');
  if (pack.kind === 'model' && pack.task !== 'cutout' && pack.task !== 'enlarge') found.push('task');
  if (files.length === 0) return [...found, 'no files'];
  return [...found, ...files.flatMap(fileProblems)];
}

/** Returns the problems of an allow-list, one line each. */
export function checkManifest(list: unknown): string[] {
  if (!isRecord(list) || !isRecord(list.packs)) return ['no packs'];
  const base =
    list.ownerBase && !ownerBaseOk(list.ownerBase)
      ? ['ownerBase must be a pinned Hugging Face revision or a GitHub release download folder']
      : [];
  return [
    ...base,
    ...Object.entries(list.packs).flatMap(([id, pack]) =>
      packProblems(id, pack).map((problem) => `${id}: ${problem}`),
    ),
  ];
}

export class AllowList {
  private readonly packs: ReadonlyMap<string, AiPack>;

  /** `anyLink` also accepts links to other servers. Tests and developers use it. */
  constructor(list: unknown, { anyLink = false } = {}) {
    const packs = isRecord(list) && isRecord(list.packs) ? list.packs : {};
    const base = isRecord(list) && ownerBaseOk(list.ownerBase) ? String(list.ownerBase) : '';
    const valid = Object.entries(packs).filter(
      ([id, pack]) => anyLink || packProblems(id, pack).length === 0,
    );
    this.packs = new Map(
      (valid as [string, AiPack][]).map(([id, pack]) => {
        const files = pack.files.map((file) => ({
          ...file,
          urls: [...file.urls, ...(base && file.owner ? [base + file.owner] : [])],
        }));
        return [id, { ...pack, files }];
      }),
    );
  }

  pack(id: string): AiPack | null {
    return this.packs.get(id) ?? null;
  }

  /** Whether all files of the pack can be downloaded and checked. */
  pinned(id: string): boolean {
    const files = this.pack(id)?.files ?? [];
    return (
      files.length > 0 &&
      files.every((f) => SHA256.test(f.sha256 ?? '') && Number(f.size) > 0 && f.urls.length > 0)
    );
  }

  availableIds(task?: AiPack['task']): string[] {
    return [...this.packs.keys()].filter(
      (id) => this.pinned(id) && (task === undefined || this.packs.get(id)!.task === task),
    );
  }
}

export function readAllowList(file: string | URL = new URL('ai_models.json', import.meta.url)): unknown {
  return JSON.parse(readFileSync(file, 'utf8'));
}
