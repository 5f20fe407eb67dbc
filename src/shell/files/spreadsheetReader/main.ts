import * as reader from '@e965/xlsx';
import { declareLazyModule } from '../../../framework/modules';

declareLazyModule('tavrin.spreadsheetReader').constant('spreadsheetReader', reader);
