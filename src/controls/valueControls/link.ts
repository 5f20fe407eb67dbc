import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { toOpenableUrl } from '../../shared/urls';
import { connectLineEdit } from './lineEdit';
import { controlDirective } from './valueControl';

lazyModule('tavrin.controls.values').directive(
  'kelbroUiLink',
  inject(['$injector', 'connectValueControl', 'TavrinUrlService'], ($injector, connectValueControl, TavrinUrlService) =>
    controlDirective('/lazy-modules/tavrin.controls.values/link', (place) => {
      const control = connectValueControl(place, { setToReadWhenKeyboardWillHideOnIOS: true });
      const { listElement$, listEntry$, getStored } = control;
      const { input$: linkEdit$, inputElement$: linkInputElement$, ...edit } = connectLineEdit($injector, control);
      const link$ = computed(control, [listElement$, listEntry$], (): string | null => getStored('link'));

      expose(control, {
        ...edit,
        link$,
        linkEdit$,
        linkInputElement$,
        linkAttributes$: computed(control, [link$], (link) => {
          const url = toOpenableUrl(link ?? '');
          return url ? TavrinUrlService.getAttributesForLink({ url }) : null;
        }),
      });
    }),
  ),
);
