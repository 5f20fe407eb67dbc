/*
 * Makes build values, control constants, error codes and `produceState` injectable as constants.
 * The `globals` object is a frozen copy that also carries the worker script's URL, so its
 * properties cannot be reassigned.
 */
import { module } from '../../framework/modules';
import workerScript from '../../sdk/worker?worker&url';
import { buildConstants } from '../../shared/buildConstants';
import { TavrinControlsShared } from '../../shared/constants';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { produceState } from '../../shared/produceState';

module('kelbro.globals')
  .constant('globals', Object.freeze({ ...buildConstants, workerScript }))
  .constant('TavrinControlsShared', TavrinControlsShared)
  .constant('TavrinErrorCodes', TavrinErrorCodes)
  .constant('produceState', produceState);
