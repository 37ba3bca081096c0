/** The Business Manager's rules, for its page and its back end. They only compute, and never start a job themselves. */
export { dayKey } from '../../base/core/dates.js';
export { adSafe, CLAIMS } from './ad_safe.js';
export { capLeft, cleanCap, estimate, helperAgent, HELPERS, money, TYPES, typesFor, useJob } from './jobs.js';
export { LIM } from './limits.js';
export { jobKey, localPlan, parsePlan, planPrompt, withOrders, type Plan, type PlanJob } from './plan.js';
export { weekReport, type WeekReport } from './report.js';
export { parseScript, scriptInWords, scriptPrompt, scriptText, type VideoScript } from './script.js';
export { normLowStock, normOrders, normSummary, scrubPerson } from './shop_data.js';
export { trendQuestions, trendShort } from './trends.js';
