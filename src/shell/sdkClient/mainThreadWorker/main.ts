import { declareLazyModule } from '../../../framework/modules';
// it sees from its global scope that it runs in the page, and listens on the window
import '../../../sdk/worker';

declareLazyModule('tavrin.sdk.mainThreadWorker');
