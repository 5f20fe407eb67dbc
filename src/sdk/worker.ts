import { buildConstants } from '../shared/buildConstants';
import { installGlobals } from '../shared/installGlobals';
import { bootstrapSdk, type SdkScope } from './runtime/bootstrap';

const scope = globalThis as unknown as SdkScope;
installGlobals(scope);
// in development they come with the address, as the page has them
if (!import.meta.env.DEV) scope.globals = buildConstants as SdkScope['globals'];
bootstrapSdk(scope);
