import { expect, onTestFinished, test } from 'vitest';
import { startApp } from '../../../tests/fixtures/app';

const app = await startApp();
const { TavrinChart } = await app.get('tavrinLazyLoad').load('tavrin.charts', ['TavrinChart']);

test('each chart has the colours of the theme at that moment', () => {
  const { style } = document.body;
  const canvas = document.createElement('canvas');
  document.body.append(canvas);
  onTestFinished(() => {
    canvas.remove();
    style.removeProperty('--text-muted');
  });
  for (const color of ['#010203', '#fdfeff']) {
    style.setProperty('--text-muted', color);
    const chart = new TavrinChart(canvas, {
      type: 'bar',
      data: { labels: ['One'], datasets: [{ data: [1] }] },
      options: { responsive: false },
    });
    expect(chart.options.scales?.x?.ticks?.color).toBe(color);
    chart.destroy();
  }
});
