import type { ObservableValue as Observable } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { captchaLifetime } from '../../shared/constants/publicPages';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CaptchaChallenge } from '../../shared/records';
import { describedError, describeError, errorOf } from '../../shared/utils/errorOf';
import { toHalfWidth } from '../../shared/utils/texts/toHalfWidth';
import type { ResultEntry } from '../contracts';
import type { FormHooks } from './formHooks';
import type { FormCaptcha } from './pageState';

interface Bindings {
  captcha$: Observable<FormCaptcha | null>;
  formHooks: FormHooks;
}

/** Shows the server's own captcha. The solution is checked before the form is submitted, and sent along with it. */
lazyModule('tavrin.forms').component('tavrinFormViewCaptchaControl', {
  templateUrl: '/lazy-modules/tavrin.forms/captcha',
  controller: inject(
    ['$attrs', '$scope', '$translate', 'tavgularComponentBindings', 'TavrinStore'],
    ($attrs, $scope, $translate, tavgularComponentBindings, TavrinStore) => {
      const { captcha$, formHooks } = tavgularComponentBindings<Bindings>($scope, $attrs, { captcha$: '=', formHooks: '*' });
      const solution$ = ObservableValue('');
      const inWords$ = ObservableValue(false);
      const validationError$ = ObservableValue<string | null | undefined>(null);
      const failure$ = ObservableValue('');
      const loading = loadResource<CaptchaChallenge>($scope, { subscribe: () => () => {} }, () =>
        TavrinStore.getCaptchaChallenge({ inWords: inWords$.getValue() }),
      );
      const challenge$ = loading.value$;

      let loadedAt = Date.now();
      /** Shows another challenge, and why, if the server no longer accepts the solution of this one. */
      function renewIfExpired() {
        if (!challenge$.getValue() || Date.now() - loadedAt < captchaLifetime) return;
        inDigest($scope, () => {
          solution$.setValue('');
          failure$.setValue($translate.instant('FORMS.CAPTCHA_EXPIRED'));
          loading.reload();
        });
      }
      // A single timeout would stand still while the device sleeps. A short loss of the connection is not reported.
      const renewing = setInterval(() => (loading.hasFailed$.getValue() ? loading.reload() : renewIfExpired()), 5000);

      async function validate(entry: ResultEntry) {
        // an answer from an earlier visit belongs to another image
        const captcha = challenge$.getValue() && captcha$.getValue();
        failure$.setValue('');
        try {
          if (!captcha) throw describedError($translate.instant('FORMS.MISSING_CAPTCHA'));
          await TavrinStore.validateCaptchaSolution(captcha);
        } catch (error) {
          // The form cannot be submitted with this message until the solution changes. After other failures the same one may be right.
          if (!captcha || errorOf(error)?.code === TavrinErrorCodes.BAD_REQUEST.code) validationError$.setValue(describeError(error));
          else failure$.setValue(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'));
          throw error;
        }
        return entry;
      }

      onScopeEnd(
        $scope,
        () => clearInterval(renewing),
        challenge$.onChange(() => {
          loadedAt = Date.now();
        }),
        formHooks.onBeforeSubmit(validate),
        ObservableValue.onChange([challenge$, solution$], (challenge, solution) => {
          validationError$.setValue(null);
          // it is sent in a header, which cannot contain other characters
          if (challenge && solution) captcha$.setValue({ key: challenge.key, solution: toHalfWidth(solution) });
        }),
      );

      expose($scope, {
        challenge$,
        solution$,
        failure$,
        hasLoadingFailed$: loading.hasFailed$,
        requestNewChallenge: loading.reload,
        inWords$,
        question$: computed($scope, [challenge$], (challenge) => {
          const [first, second] = challenge?.numbers ?? [];
          return first === undefined ? '' : $translate.instant('FORMS.CAPTCHA_QUESTION', { first, second });
        }),
        toggleWords() {
          inWords$.setValue(!inWords$.getValue());
          solution$.setValue('');
          return loading.reload();
        },
        errorMessage$: computed($scope, [solution$, validationError$], (solution, error) =>
          solution ? error : $translate.instant('VALUE_IS_REQUIRED'),
        ),
      });
    },
  ),
});
