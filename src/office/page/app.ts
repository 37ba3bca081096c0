// The order of these imports matters. errors.js comes first, so that it catches the errors of all others.
import './frame/errors.js';
import '../../base/page/kit/kit.css';
import './frame/frame.css';
import './frame/tabs.js';
import './frame/confirm.js';
import './frame/toast.js';
import './frame/update.js';
import './frame/meter.js';
import './frame/brand.js';
import './state/sync_swap.js';
import './runner/run.js';
import './runner/make3d.js';
import './services/ai.js';
import './services/models.js';
import './services/workshop_events.js';
import './assign/assign.js';
import './inbox/inbox.js';
import './view/view.js';
import './settings/settings.js';
import './bring_over/bring_over.js';
import './business/about.js';
import './setup/wizard.js';
import './setup/starter.js';
import './setup/review.js';
import './schedule/schedule.js';
import './team/team.js';
// This has to come after the screens above: it creates the features, which use the screens right away.
import './services/connect.js';
import { $ } from '../../base/page/dom.js';
import { office } from './actions.js';
import { boot } from './boot.js';
import { watchDoubleClicks } from '../../base/page/kit/double_click.js';
import { watchEscape } from '../../base/page/kit/escape.js';
import { watchLayers } from '../../base/page/kit/layers.js';

watchLayers();
watchEscape();
watchDoubleClicks();
plm.app.onOpenInbox(() => office.showTab('inbox'));
$('#settingsBtn').addEventListener('click', () => void office.openSettings());

if (location.hash === '#kit') void import('../../base/page/kit/kit_page.js').then((kit) => kit.showKit());
else void boot();
