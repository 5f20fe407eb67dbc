import { bootstrapSdk, type SdkScope } from './runtime/bootstrap';

// the page has set its build constants, and listens on the same window
bootstrapSdk(window as unknown as SdkScope);
