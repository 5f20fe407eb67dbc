import Chart from 'chart.js/auto';
import { lazyModule } from '../../framework/modules';

const token = (name: string) => getComputedStyle(document.body).getPropertyValue(name).trim();

// a canvas does not support CSS variables, so each new chart reads the tokens of the current theme
Chart.register({
  id: 'tavrinTheme',
  install() {
    Chart.defaults.font.family = token('--font');
    Chart.defaults.color = token('--text-muted');
    Chart.defaults.borderColor = token('--line');
    Chart.defaults.backgroundColor = token('--primary-fill');
  },
});
Chart.defaults.set('scales.category', { grid: { display: false } });

lazyModule('tavrin.charts').constant('TavrinChart', Chart);
