import { sysText } from '../../../base/core/system_words.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { PLACES } from '../../core/places.js';
import { IN_FOOT } from '../panels.js';
import { redraw, say, workshop } from '../state.js';
import { isThin } from '../view/caches.js';

export interface FootWays {
  edit: () => unknown;
  save: () => unknown;
  close: () => unknown;
}

/** Facts or a message on the left, buttons on the right. The main button comes last. */
export function foot(ways: FootWays): Drawn {
  const { news, editing, screen, answerDiscard } = workshop;
  return el(
    'footer.ws-foot',
    { key: 'foot' },
    el(
      'p#wsMeta.grow',
      { role: 'status', class: news?.bad ? 'message bad' : '', title: news?.text },
      news?.text ?? facts(),
    ),
    editing && answerDiscard
      ? question(answerDiscard)
      : editing
        ? editorButtons(ways)
        : screen === 'view'
          ? viewButtons(ways)
          : screen === 'build' && buildButtons(),
  );
}

function facts(): string {
  const { screen, editing, item, build } = workshop;
  if (screen === 'build' && build) {
    const { steps, faces, cost } = build;
    return [
      steps.length && `Step ${steps.length}`,
      faces && `${faces.toLocaleString('en-US')} faces`,
      cost && `≈ $${cost.toFixed(2)} so far`,
    ]
      .filter(Boolean)
      .join(' · ');
  }
  if (!item || screen === 'models') return '';
  const version = item.draft ? 'not saved yet' : `version ${item.version ?? 1}`;
  const { unsaved } = editing ?? { unsaved: 0 };
  const changes = unsaved && `${unsaved} change${unsaved === 1 ? '' : 's'}${item.draft ? '' : ' not saved'}`;
  const faces = !editing && item.model?.faces && `${item.model.faces.toLocaleString('en-US')} faces`;
  const open =
    !editing &&
    item.model?.openEdges &&
    (workshop.parts.some(({ surface }) => isThin(surface))
      ? "has no thickness, so it can't be printed yet"
      : 'has open edges: your slicer may repair it');
  return [item.task, version, changes, faces, open].filter(Boolean).join(' · ');
}

function question(answer: (discard: boolean) => void): Drawn {
  return [
    el('b', { key: 'ask' }, 'Discard your changes?'),
    press('Discard', () => answer(true), 'danger', { key: 'discard', id: 'wsDiscard' }),
    press('Keep editing', () => answer(false), '', {
      key: 'keep',
      id: PLACES.keepEditing,
      'data-escape': '',
      ref: (button: HTMLElement | null) => button?.focus(),
    }),
  ];
}

function editorButtons({ save, close }: FootWays): Drawn {
  const editing = workshop.editing!;
  const busy = editing.locked;
  const empty = !editing.parts.length;
  return [
    press('↶ Undo', () => editing.undo(), '', {
      key: 'undo',
      id: 'wsUndo',
      title: sysText`Undo (Ctrl+Z)`,
      disabled: !editing.canUndo,
    }),
    press('↷ Redo', () => editing.redo(), '', {
      key: 'redo',
      id: 'wsRedo',
      title: sysText`Redo (Ctrl+Shift+Z)`,
      disabled: !editing.canRedo,
    }),
    press('Close editor', close, '', { key: 'close', id: 'wsCloseEdit', disabled: busy }),
    IN_FOOT.map((draw) => draw()),
    press('Save as new version', save, workshop.panel?.side ? '' : 'primary', {
      key: 'save',
      id: 'wsSave',
      title: sysText`Save as new version (Ctrl+S)`,
      disabled: busy || empty,
    }),
  ];
}

function viewButtons({ edit }: FootWays): Drawn {
  const { files, stl } = { files: workshop.item!.model!.blend, stl: workshop.item!.model!.stl };
  const shown = async (call: Promise<{ ok: boolean; error?: string; path?: string }>, done?: string) => {
    const answer = await call.catch(() => ({ ok: false, error: 'Something went wrong. Try again.' }));
    if (!answer.ok) say('error' in answer ? answer.error : undefined, true);
    else say(done);
  };
  return [
    press('Show files', () => shown(plm.t3d.open(files, 'folder')), '', { key: 'files', id: 'wsFiles' }),
    stl && press('Save STL', () => shown(plm.t3d.save(stl), 'Saved.'), '', { key: 'stl', id: 'wsStl' }),
    IN_FOOT.map((draw) => draw()),
    press('Edit model', edit, 'primary', { key: 'edit', id: PLACES.edit }),
  ];
}

function buildButtons(): Drawn {
  const build = workshop.build!;
  if (build.end) {
    const blend = build.end.done?.files?.blend;
    const builtModel = blend && workshop.office.S.inbox.find(({ model }) => model?.blend === blend);
    return (
      builtModel && press('Open the model', () => PLM_MODELS.open(builtModel.uid), 'primary', { key: 'made' })
    );
  }
  const stop = () => {
    build.stopping = true;
    void plm.t3d.stop(build.jobId);
    PLM_STOP3D(build.jobId);
    redraw();
  };
  return press(build.stopping ? 'Stopping…' : 'Stop', stop, '', {
    key: 'stop',
    id: 'wsStop',
    disabled: build.stopping,
  });
}
