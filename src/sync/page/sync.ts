import './sync.css';
import './swap.js';
import './settings_part.js';
import './setup_line.js';
