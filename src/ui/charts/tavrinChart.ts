import type { ChartType } from 'chart.js';
import Chart from 'chart.js/auto';
import { lazyModule } from '../../framework/modules';

const token = (name: string) => getComputedStyle(document.body).getPropertyValue(name).trim();

/** A canvas does not support CSS variables, so each new chart reads the tokens of the current theme before it takes its defaults. */
class ThemedChart<Type extends ChartType, Data, Label> extends Chart<Type, Data, Label> {
  constructor(...parameters: ConstructorParameters<typeof Chart<Type, Data, Label>>) {
    Chart.defaults.font.family = token('--font');
    Chart.defaults.color = token('--text-muted');
    Chart.defaults.borderColor = token('--line');
    Chart.defaults.backgroundColor = token('--primary-fill');
    super(...parameters);
  }
}

Chart.defaults.set('scales.category', { grid: { display: false } });

lazyModule('tavrin.charts').constant('TavrinChart', ThemedChart as typeof Chart);
