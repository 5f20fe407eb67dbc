import { declareLazyModule } from '../../../framework/modules';
// it serves the window that it runs in
import '../../../sdk/mainThread';

declareLazyModule('tavrin.sdk.mainThreadWorker');
