import type { Local } from '../../framework/injectables';
import type { GetterContexts } from '../contracts';

/** Asks `inject` for what the callers of `appConfig.getInContext` pass for this key: `inject([contextOf('canListBeShared')], …)`. */
export const contextOf = <Key extends keyof GetterContexts>(_key: Key) => 'context' as unknown as Local<GetterContexts[Key]>;
