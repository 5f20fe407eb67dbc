import { bootstrapSdk } from './runtime/bootstrap';

// the page has set the build constants, and receives the messages on the same window
bootstrapSdk(window);
