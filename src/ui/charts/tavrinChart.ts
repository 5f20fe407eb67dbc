import Chart from 'chart.js/auto';
import { lazyModule } from '../../framework/modules';

const token = (name: string) => getComputedStyle(document.body).getPropertyValue(name).trim();

// a canvas knows no CSS variables: every new chart starts from the tokens of the theme in force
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
