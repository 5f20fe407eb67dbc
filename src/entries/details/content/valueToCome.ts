/*
 * Draws a single field of an entry with the function that draws whole cards, for display only.
 * Field and entry are combined into a list of the elements that have a value, which decides both
 * whether the template shows a value and what is drawn. Drawing starts after linking and repeats
 * when the field or the entry changes.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { moment } from '../../../shared/dateTime';
import type { ListElement, ListEntry } from '../../../shared/records';

type Observable<Value> = ReadOnlyObservableValue<Value>;

/** A value as the entry's card shows it: for fields that cannot be edited here yet. */
lazyModule('tavrin.collection.entry').component('tavrinValueToCome', {
  // fetched, so that its row finds the section around it
  templateUrl: '/lazy-modules/tavrin.collection.entry/tavrin-value-to-come',
  controller: inject(
    ['$attrs', '$element', '$scope', 'CollectionService', 'drawCardValues', 'tavgularComponentBindings'],
    function (this: any, $attrs, $element, $scope, CollectionService, drawCardValues, tavgularComponentBindings) {
      const bindings = tavgularComponentBindings($scope, $attrs, { listElement$: '<', listEntry$: '<' } as const);
      const listElement$: Observable<ListElement> = bindings.listElement$;
      const listEntry$: Observable<ListEntry> = bindings.listEntry$;
      // The field is wrapped in an array because the service works on lists, so the result is
      // empty if the entry has no value for it. `showPath` is overridden on copies, and the shared
      // field object stays unchanged.
      const splitElements$ = computed($scope, [listElement$, listEntry$], (listElement, listEntry) =>
        // what counts are the connected entries, not the place of this one
        CollectionService.getNonEmptyElements(
          [{ ...listElement, elementData: { ...listElement.elementData, showPath: false } }],
          listEntry,
        ),
      );
      expose($scope, { hasValue$: computed($scope, [splitElements$], ({ length }) => length > 0) });

      // The target comes from the template, so it can be found only after linking.
      this.$postLink = () => {
        // Every other part of a card is passed as empty, zero or false, so that only this field's
        // value appears.
        const draw = (splitElements: ListElement[]) => {
          drawCardValues($element.find('.tavrin-value-to-come')[0], {
            listEntry: listEntry$.getValue(),
            listElements: [listElement$.getValue()],
            splitElements,
            customSplitElements: [],
            taskData: null,
            queuedActions: [],
            reminders: [],
            absoluteReminders: [],
            notificationCount: 0,
            checklistsProgress: { checked: 0, total: 0 },
            userTags: [],
            iconClassForUserTag: '',
            showCommentCount: false,
            showOnlyTime: false,
            showSubentries: true,
            maxReferences: 20,
            now: moment(),
          });
        };
        // Also draws the present value, as nothing else calls `draw`; handing the result to the
        // scope ends the redrawing with it.
        onScopeEnd($scope, splitElements$.stream(draw));
      };
    },
  ),
});
