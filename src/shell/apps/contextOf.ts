import type { Local } from '../../framework/injectables';
import type { GetterContexts } from '../contracts';

/** Injects the context that callers pass to `appConfig.getInContext` for this key: `inject([contextOf('canListBeShared')], …)`. */
export const contextOf = <Key extends keyof GetterContexts>(_key: Key) => 'context' as Local<GetterContexts[Key]>;
