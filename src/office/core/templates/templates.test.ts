import { describe, expect, test } from 'vitest';
import { HIRES, MINE, SAMPLES, STARTER, TEMPLATES } from './index.js';

const desks = Array.from({ length: 16 }, (_, i) => String(i + 1).padStart(2, '0'));

describe.each(Object.entries(TEMPLATES))('%s', (type, { agents }) => {
  const key = type as keyof typeof TEMPLATES;

  test('has a role with usable instructions at every desk', () => {
    expect(Object.keys(agents).sort()).toEqual(desks);
    expect(agents['13']![0]).toBe('Chief of Staff');
    for (const [role, text, web] of Object.values(agents)) {
      expect(text.length, role).toBeGreaterThanOrEqual(56);
      expect(text.length, role).toBeLessThanOrEqual(290);
      if (web && role !== 'Permits & Paperwork') expect(text, role).toContain('Cite sources');
    }
  });

  test('only the research desks search the web, only the 3D printing desk 04 builds models', () => {
    const on = (i: 2 | 3) => desks.filter((id) => agents[id]![i]);
    expect(on(2)).toEqual(type === 'realestate' || type === 'agency' ? ['08', '16'] : ['08', '15', '16']);
    expect(on(3)).toEqual(type === 'printing3d' ? ['04'] : []);
  });

  test('starter tasks and samples fit their places', () => {
    expect(STARTER[key]).toHaveLength(5);
    for (const [id, title, task] of STARTER[key]) {
      expect(agents[id], title).toBeDefined();
      expect(task.endsWith(MINE), title).toBe(true);
      const own = task.length - MINE.length;
      expect(own >= 89 && own <= 178, `${title}: ${own}`).toBe(true);
    }
    expect(SAMPLES[key]).toHaveLength(2);
    for (const [, title, text] of SAMPLES[key]) {
      expect(text.length >= 208 && text.length <= 391, `${title}: ${text.length}`).toBe(true);
      expect(text.endsWith('{biz}'), title).toBe(title !== 'Product listing');
    }
  });
});

test('only sellers are offered the Business Manager, and everybody has the picture agent', () => {
  expect(HIRES['18']!.templates).toEqual(['printing3d', 'ecommerce']);
  expect(HIRES['17']!.templates).toBeUndefined();
});
