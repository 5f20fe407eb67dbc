import { buildConstants } from '../shared/buildConstants';
import { installGlobals } from '../shared/installGlobals';
import { bootstrapSdk, type SdkScope } from './runtime/bootstrap';

const scope = globalThis as SdkScope;
installGlobals(scope);
// in development the page passes the build constants in the URL
if (!import.meta.env.DEV) scope.globals = buildConstants as SdkScope['globals'];
bootstrapSdk(scope);
