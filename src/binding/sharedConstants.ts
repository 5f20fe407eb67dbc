/*
 * Registers shared constants and a state helper with AngularJS, so that injected code gets the
 * same objects as importing code.
 */
import { module } from '../framework/modules';
import { TavrinControlsShared } from '../shared/constants';
import { TavrinErrorCodes } from '../shared/errorCodes';
import { produceState } from '../shared/produceState';

module('kelbro.globals')
  .constant('TavrinControlsShared', TavrinControlsShared)
  .constant('TavrinErrorCodes', TavrinErrorCodes)
  .constant('produceState', produceState);
