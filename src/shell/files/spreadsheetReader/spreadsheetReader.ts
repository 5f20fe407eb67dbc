import * as reader from '@e965/xlsx';
import { lazyModule } from '../../../framework/modules';

lazyModule('tavrin.spreadsheetReader').constant('spreadsheetReader', reader);
