import '../../base/page/kit/kit.css';
import './frame/frame.css';

if (location.hash === '#kit') void import('../../base/page/kit/kit_page.js').then((kit) => kit.showKit());
