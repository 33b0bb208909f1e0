import { change, type Deck, library, type Snapshot } from "./reminder_library";

/** A plan is on when it is applied; a champion's plan is on whenever he is played. */
export const isOn = ({ library: { appliedDeckIds } }: Snapshot, { id }: Deck) => appliedDeckIds.includes(id);

/** Creators' plans can only be switched. */
export const isEditable = ({ source }: Deck) => source?.kind !== "creator_pack";

let shown: readonly string[] = [];

/**
 * Plans that are on come first, as their reminders count in this order. One that is switched off stays where it is, or the
 * next click at the same place would switch another.
 */
export const plansInOrder = ({ library: { decks, appliedDeckIds } }: Snapshot) => {
    const on = shown.filter((id) => appliedDeckIds.includes(id));
    const order = on.join() === appliedDeckIds.join() ? shown : appliedDeckIds;
    const place = ({ id }: Deck) => order.indexOf(id) + 1 || order.length + 1;
    const plans = [...decks].sort((one, other) => place(one) - place(other));
    shown = plans.map(({ id }) => id);
    return plans;
};

/** Plans whose reminders can be heard in some match, in the order in which they count there: a champion's come first. */
export const plansInForce = ({ library: { decks, appliedDeckIds, disabledChampionBooks = [] } }: Snapshot) => {
    const applied = appliedDeckIds.flatMap((id) => decks.filter((deck) => deck.id === id));
    const ofChampions = [...applied, ...decks].filter(({ championKey }) => championKey && !disabledChampionBooks.includes(championKey));
    return [...new Set([...ofChampions, ...applied.filter(({ championKey }) => !championKey)])];
};

export const createPlan = async (name: string) => {
    const deckId = crypto.randomUUID();
    await change("create", { deckId, name });
    return deckId;
};

/** The player's own plan, where reminders go that were meant for none; it is on, or they would never be heard. */
export const ownPlan = async (name: string) => {
    const found = library.known.value?.library.decks.find(({ source, championKey }) => !source && !championKey);
    const deckId = found?.id ?? (await createPlan(name));
    await change("apply", { deckId, enabled: true });
    return deckId;
};
