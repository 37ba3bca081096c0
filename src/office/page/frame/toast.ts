import { fill, h } from '../../../base/page/dom.js';
import { office, provide, type ToastWay } from '../actions.js';

const box = h('div.toast#toast', { role: 'status', hidden: true });
document.body.append(box);

provide({
  toast(message, buttons, hint) {
    fill(
      box,
      h('strong', message),
      hint && h('p.hint', hint),
      h(
        'div.row',
        buttons.map(({ label, go }, i) =>
          h('button.btn.small', { type: 'button', class: i ? 'quiet' : '', onclick: () => leave(go) }, label),
        ),
      ),
    );
    box.hidden = false;
  },
});

function leave(go: ToastWay): void {
  box.hidden = true;
  if (go === 'about') void office.openAbout();
  if (go === 'schedule') office.showTab('schedule');
}
