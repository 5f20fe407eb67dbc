import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { controlDirective } from './valueControl';

lazyModule('tavrin.controls.values').directive(
  'kelbroUiLink',
  inject(['$q', 'connectValueControl', 'ControlService', 'TavrinUrlService'], ($q, connectValueControl, ControlService, TavrinUrlService) =>
    controlDirective('/lazy-modules/tavrin.controls.values/link', (place) => {
      const control = connectValueControl(place, { setToReadWhenKeyboardWillHideOnIOS: true });
      const { listElement$, listEntry$, getStored, save, ControlModi } = control;
      const link$ = computed(control, [listElement$, listEntry$], (): string | null => getStored('link'));
      const linkEdit$ = ObservableValue<string | null>(link$.getValue());
      const linkInputElement$ = ObservableValue<JQLite | null>(null);

      let untouchedLink = linkEdit$.getValue();
      const reset = () => {
        untouchedLink = getStored('link');
        linkEdit$.setValue(untouchedLink);
      };
      control.controlMode$.onChange((mode) => {
        if (mode === ControlModi.EDIT) reset();
      });

      expose(control, {
        link$,
        linkEdit$,
        linkInputElement$,
        /** A URL without a scheme is treated as a web page. */
        linkAttributes$: computed(control, [link$], (link) =>
          link
            ? TavrinUrlService.getAttributesForLink({ url: /^(mailto|tel):/i.test(link) ? link : TavrinUrlService.normalizeUrl(link) })
            : null,
        ),
        reset,
        update() {
          const element = listElement$.getValue();
          const link = linkEdit$.getValue();
          // others may have changed the link in the meantime, so an unchanged input must not be saved
          if ((link ?? '') === (untouchedLink ?? '')) return $q.resolve();
          const isDirty = ControlService.isControlDirty(element, listEntry$.getValue(), { [entryValueKey(element, 'link')]: link });
          return isDirty ? save({ link }) : $q.resolve();
        },
        focusMe: () => linkInputElement$.getValue()?.trigger('focus'),
      });
    }),
  ),
);
