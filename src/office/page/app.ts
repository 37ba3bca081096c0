import '../../base/page/kit/kit.css';
import './frame/frame.css';
