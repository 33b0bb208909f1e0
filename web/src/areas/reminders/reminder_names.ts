import { useSource } from "../../shared/source";
import { withNames } from "./fill_ins";
import { library, type Rule, type Snapshot } from "./reminder_library";

/** All that the player has, also those of the running match alone. */
export const rulesOf = ({ library: { decks, looseRules }, session }: Snapshot): Rule[] => [
    ...decks.flatMap((deck) => deck.rules),
    ...looseRules,
    ...session.entries.map(({ rule }) => rule),
];

/** "Buy a ward" and "Buy a ward." */
export const sayTheSame = (name: string, text: string) => {
    const words = (said: string) => said.replace(/[\s.。!！]+$/, "").toLowerCase();
    return words(name) === words(text);
};

export const reminderName = ({ name, text = "" }: { name?: string; text?: string }) => withNames(name || text);

/** What a reminder is called, by its id. */
export const useReminderNames = () => {
    const { value } = useSource(library);
    const rules = value ? rulesOf(value) : [];
    return (id: string) => {
        const found = rules.find((rule) => rule.id === id);
        return found && reminderName(found);
    };
};
