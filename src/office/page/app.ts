import './frame/errors.js';
import '../../base/page/kit/kit.css';
import './frame/frame.css';
import './frame/tabs.js';
import './frame/confirm.js';
import './frame/toast.js';
import './frame/update.js';
import { watchEscape } from './frame/escape.js';
import { watchLayers } from './frame/layers.js';
import { renderMeter } from './frame/meter.js';

watchLayers();
watchEscape();
renderMeter();

if (location.hash === '#kit') void import('../../base/page/kit/kit_page.js').then((kit) => kit.showKit());
