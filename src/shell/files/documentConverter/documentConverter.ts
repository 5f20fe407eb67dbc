import converter from 'mammoth';
import type { Injectables } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';

lazyModule('tavrin.documentConverter').constant('documentConverter', converter as Injectables['documentConverter']);
