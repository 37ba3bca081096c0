import type { Result } from '../../../base/core/result.js';
import { uid } from '../../../base/core/uid.js';
import { newItem } from '../../core/deliver.js';
import { madeBy } from '../../core/made_by.js';
import { nameOf } from '../../core/short_title.js';
import type { InboxItem } from '../../core/state.js';
import { isThumb } from '../../core/thumb.js';
import type { FoundModel } from '../../../models/core/channels.js';
import { folderOf, measuresOf, type Measures, type ModelFiles } from '../../../models/core/model.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { makerPic } from '../room/agents.js';
import { designerId, findDesigner } from '../runner/designer.js';
import { thumbOf } from '../runner/thumb.js';
import { trimInbox } from '../runner/trim.js';
import { S, save } from '../state/office.js';
import { DRAFTS } from './drafts.js';
import { foundModels, lookedThrough, thumbFor } from './found_models.js';

/** A model the owner made in the 3D Workshop. */
interface OwnModel extends Partial<Measures> {
  task?: string;
  text?: string;
  /** A PNG in base64. */
  preview?: string | null;
  files: ModelFiles;
  draft?: boolean;
}

interface ListedModel {
  uid: string;
  task: string;
  at: number;
  version: number;
  /** The maker's name. Empty for a model that has files but no Inbox item. */
  name: string;
  pic: string;
  thumb: string | undefined;
}

function entry(item: InboxItem): ListedModel {
  return {
    uid: item.uid,
    task: nameOf(item),
    at: item.at,
    version: item.version ?? 1,
    name: item.uid === item.model?.glb ? '' : madeBy(item, S.team),
    pic: makerPic(item),
    thumb: isThumb(item.thumb) ? item.thumb : undefined,
  };
}

/**
 * Turns a model from the Models folder into an Inbox item. Its uid is the path of its GLB file, until it really
 * joins the Inbox.
 */
function inFolder(model: FoundModel, more: () => void): InboxItem {
  const { task, at, version, files } = model;
  const kept: Partial<InboxItem> = {
    by: 'you',
    kind: '3d',
    model: files,
    version,
    cost: 0,
    status: 'approved',
  };
  return {
    ...newItem(designerId(), { task, files: [] }, at, kept),
    uid: files.glb,
    // A getter, so that only the pictures of models on screen are read.
    get thumb() {
      return thumbFor(model, more);
    },
  };
}

/**
 * All of the owner's models, newest first: those in the Inbox, and those that only exist in the Models folder,
 * because their item was archived or the office was restored from a backup. `more` is called when there is more
 * to list.
 */
function all(more: () => void): InboxItem[] {
  const items = S.inbox.filter((item) => item.kind === '3d' && item.model?.glb);
  const known = new Set(items.map((item) => folderOf(item.model!.glb)));
  const others = foundModels(more).filter(({ files }) => !known.has(folderOf(files.glb)));
  return [...items, ...others.map((model) => inFolder(model, more))].toSorted((a, b) => b.at - a.at);
}

function join(item: InboxItem): void {
  S.inbox = [item, ...S.inbox];
  void trimInbox();
  save();
  changed('inbox');
}

/**
 * Puts a model from the Models folder into the Inbox when it is opened. Photos, phones and the 3D Studio only
 * find models there.
 */
function fromFolder(glb: string): InboxItem | undefined {
  const model = foundModels(() => {}).find(({ files }) => files.glb === glb);
  if (!model) return undefined;
  const item = { ...inFolder(model, () => {}), uid: uid(), at: Date.now() };
  join(item);
  return item;
}

/** The office's side of the 3D Workshop's "My models". */
const models = {
  all,
  lookedThrough,

  /** The newest models, and how many more there are. */
  list(most: number, more: () => void): { listed: ListedModel[]; left: number } {
    void plm.parts.sweep().catch(() => {});
    const models = all(more);
    const listed = models.slice(0, most).map(entry);
    return { listed, left: models.length - listed.length };
  },

  async open(id: string): Promise<Result> {
    const inInbox = S.inbox.find(({ uid, model }) => uid === id || model?.glb === id);
    const item = inInbox ?? DRAFTS.get(id) ?? fromFolder(id);
    if (!item) return { ok: false, error: 'That model was removed from your inbox.' };
    const role = item.by === 'you' ? '' : (S.team[item.id]?.role ?? '');
    const shown = await neighbours.workshop?.view?.({
      ...item,
      task: nameOf(item),
      name: madeBy(item, S.team),
      role,
      pic: makerPic(item),
    });
    return shown ?? { ok: false, error: "The 3D Workshop isn't part of this version yet." };
  },

  /** Adds a new model and returns its uid. A draft joins the Inbox only with its first save. */
  async add(model: OwnModel): Promise<string> {
    const { files, faces = 0, openEdges = 0, preview } = model;
    const job = { task: String(model.task || 'New model'), files: [] };
    const item = newItem(designerId(), job, Date.now(), {
      text: String(model.text ?? ''),
      by: 'you',
      kind: '3d',
      thumb: preview ? await thumbOf(preview) : null,
      model: { ...files, ...measuresOf({ ...model, faces, openEdges }) },
      cost: 0,
      status: 'approved',
    });
    if (model.draft) {
      item.draft = true;
      DRAFTS.set(item.uid, item);
      return item.uid;
    }
    join(item);
    return item.uid;
  },

  dropDraft(id: string): void {
    const blend = DRAFTS.get(id)?.model?.blend;
    if (DRAFTS.delete(id) && blend) void plm.parts.dropDraft(blend).catch(() => {});
  },

  /** Opens the Assign tab with the 3D designer chosen, and returns the designer's name. */
  designer(): string | undefined {
    const id = findDesigner();
    office.chooseAgent(id ?? null);
    return id && S.team[id]!.name;
  },
};

declare global {
  var PLM_MODELS: typeof models;
}
globalThis.PLM_MODELS = models;
