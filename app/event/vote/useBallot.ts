import { computed, reactive, ref } from 'vue'
import type { Id } from '@/shell/records'
import { countYes, findLeaders, savedChoices, voteOf, type Choices, type VoteOption } from './votes'

const FEW_OPTIONS = 5
const FEW_MEMBERS = 10

/** One of the two tables of a poll, with what the user chooses there and how it is scrolled. */
export function useBallot(read: () => VoteOption[], userId: Id) {
  const options = computed(read)
  /** The user's votes as the server had them last. */
  const saved = savedChoices(options.value, userId)
  const choices = reactive({ ...saved })
  /** What was tapped here holds, also when it is as it was before: a save can have arrived although its answer was lost. */
  const tapped = new Set<Id>()
  const picked = ref<Id>()
  const showsOthers = ref(false)

  return reactive({
    options,
    choices,
    leaders: computed(() => findLeaders(options.value, choices)),
    hasChoices: computed(() => options.value.some(({ id }) => id in choices)),
    /** The option on which an owner settles. */
    selectedId: computed({
      get: () => options.value.find(({ id }) => id === picked.value)?.id,
      set: (id) => void (picked.value = id),
    }),
    showsOthers,
    view: { left: 0, top: 0, zoom: 1 },
    toggle(id: Id) {
      choices[id] = !choices[id]
      tapped.add(id)
    },
    /** Drops the choices for these options, which aren't true any more. */
    forget(ids: Id[]) {
      for (const id of ids) delete choices[id]
      if (ids.includes(picked.value ?? '')) picked.value = undefined
    },
    countOf: (option: VoteOption) => countYes(option, choices),
    /** Somebody's vote; the user's own is the one on screen. */
    voteOf: (option: VoteOption, voterId: Id) => (voterId === userId ? choices[option.id] : voteOf(option, voterId)),
    /** Something was tapped that isn't saved. */
    isTapped: () => [...tapped].some((id) => choices[id] !== saved[id]),
    /** What was changed here: of the rest, the votes count that the user can have given on another device meanwhile. */
    getChanges: (): Choices =>
      Object.fromEntries(Object.entries(choices).filter(([id, isYes]) => tapped.has(id) || saved[id] !== isYes)),
    /** Brings back what the server didn't take. */
    change(written: Choices = {}) {
      for (const { id } of options.value) if (id in written) choices[id] = written[id]!
    },
    /** Shows everybody's votes in small tables: large ones begin with the user's own alone. */
    showOthersIfFew(memberCount: number) {
      showsOthers.value = options.value.length <= FEW_OPTIONS && memberCount <= FEW_MEMBERS
    },
  })
}
export type Ballot = ReturnType<typeof useBallot>
