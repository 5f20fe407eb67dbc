import converter from 'mammoth';
import { declareLazyModule } from '../../../framework/modules';

declareLazyModule('tavrin.documentConverter').constant('documentConverter', converter);
