/*
 * Registers the build constants and the URL of the worker script as one frozen injectable.
 */
import { module } from '../../framework/modules';
import workerScript from '../../sdk/worker?worker&url';
import { buildConstants } from '../../shared/buildConstants';

module('kelbro.globals').constant('globals', Object.freeze({ ...buildConstants, workerScript }));
