import { calls } from '../../base/page/bridge.js';
import type { ManagerCalls } from '../../bizmgr/core/channels.js';
import type { OfficeApi } from '../../office/core/context.js';
import { addSpend } from '../../office/core/spend.js';
import type { LookupFailure, ResearchCalls, ResearchChange, ResearchStatus } from '../core/channels.js';
import { LOOKUP_USD } from '../core/price.js';
import { isReport } from '../core/report.js';

export const backEnd = calls<ResearchCalls>('research');

/** Returns the result of a call, or a failure if the back end can't be reached. */
export function reach<T>(call: Promise<T>): Promise<T | LookupFailure> {
  return call.catch(() => ({
    ok: false,
    reason: 'failed',
    error: "I couldn't look this up right now.",
    cost: 0,
  }));
}

interface Spent {
  cost?: number;
  lookups?: number;
}

/** Live Research for everything on this page, with the status that the back end last reported. */
export class Live {
  /** My shop's best sellers, for the weekly report. */
  best: string[] = [];
  status: ResearchStatus = {
    ok: true,
    on: false,
    useGemini: false,
    perTask: 2,
    perDay: 20,
    usedToday: 0,
    key: false,
    gemini: false,
    via: null,
    hinted: false,
  };

  constructor(readonly office: OfficeApi) {}

  get available(): boolean {
    return this.status.via !== null;
  }

  async refresh(): Promise<ResearchStatus> {
    if (this.office.S.schedules.some(isReport)) void this.findBest();
    this.take(await reach(backEnd.status()));
    return this.status;
  }

  /** Slow, because it reads all of My shop's orders. Only needed for the weekly report. */
  async findBest(): Promise<void> {
    const answer = await calls<ManagerCalls>('bizmgr')
      .best()
      .catch(() => null);
    if (answer) this.best = answer.ok ? answer.best : [];
  }

  /** Changes the settings. Returns why nothing was changed, or an empty string if it worked. */
  async change(change: ResearchChange): Promise<string> {
    const answer = await reach(backEnd.config(change));
    this.take(answer);
    return answer.ok ? '' : (answer.error ?? '');
  }

  private take(answer: ResearchStatus | LookupFailure): void {
    if (!answer.ok) return;
    const { via } = this.status;
    this.status = answer;
    // The weekly report's card shows whether lookups are possible.
    if (answer.via !== via) this.office.changed('schedules');
  }

  /** Returns what the back end has to know about the office for a model search. */
  spending(agentId: string | undefined): { left: number; model: string } {
    const { office } = this;
    return {
      left: agentId ? office.budgetLeft(agentId) : 0,
      model: office.S.settings.model.gemini ?? '',
    };
  }

  /**
   * Runs a call that looks something up, and counts its cost. Notes the expected cost before the call, so that it is
   * counted even if the page closes meanwhile.
   */
  async pays<T extends Spent>(
    call: () => Promise<T>,
    agentId?: string,
    jobId?: string,
  ): Promise<T | LookupFailure> {
    const billed = this.office.mayBill(agentId ?? '', this.status.perTask * LOOKUP_USD, jobId);
    const answer = await reach(call());
    this.count(answer, agentId);
    billed();
    return answer;
  }

  /** Counts lookups and their cost, even if they failed or were stopped. */
  private count({ cost = 0, lookups = 0 }: Spent, agentId?: string): void {
    if (!(cost > 0) && !lookups) return;
    const { office } = this;
    office.rollMonth();
    addSpend(office.S, { cost, agent: agentId, counter: 'rs', calls: lookups });
    office.save();
    office.changed('meter');
  }
}
