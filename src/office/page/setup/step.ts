import type { Child } from '../../../base/page/dom.js';

/** What the buttons of the setup's steps do. */
export interface Ways {
  go: (step: number) => void;
  leaveBusiness: () => void;
  connected: () => void;
  later: () => void;
  finish: (start: boolean) => void;
}

export interface Step {
  title: Child;
  body: HTMLElement;
  foot(ways: Ways): Child;
}
