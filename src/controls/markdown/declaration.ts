import { declareLazyModule } from '../../framework/modules';

declareLazyModule('tavrin.markdown.plugins');
