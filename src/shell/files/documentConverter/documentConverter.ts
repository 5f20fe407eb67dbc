import converter from 'mammoth';
import { lazyModule } from '../../../framework/modules';

lazyModule('tavrin.documentConverter').constant('documentConverter', converter);
