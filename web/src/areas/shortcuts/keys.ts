/** The names under which the program keeps keys and buttons, by the codes that it tells: [first code, names that follow]. */
const runs: readonly [number, string][] = [
    [4, "MBtn Mouse4 Mouse5"],
    [8, "Back Tab"],
    [13, "Enter"],
    [19, "Pause CapsLock"],
    [32, "Space PgUp PgDn End Home Left Up Right Down"],
    [44, "PrintScreen Insert Delete"],
    [48, "0 1 2 3 4 5 6 7 8 9"],
    [65, "A B C D E F G H I J K L M N O P Q R S T U V W X Y Z"],
    [96, "Num0 Num1 Num2 Num3 Num4 Num5 Num6 Num7 Num8 Num9 Multiply Add Separator Subtract Decimal Divide"],
    [112, "F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 F11 F12 F13 F14 F15 F16"],
    [144, "NumLock ScrollLock"],
    [186, "Semicolon Plus Comma Minus Period Slash Tilde"],
    [219, "LBracket Backslash RBracket Quote"],
];
const names = new Map(runs.flatMap(([first, all]) => all.split(" ").map((name, i) => [first + i, name])));

const modifiers = ["Ctrl", "Shift", "Alt", "Meta"] as const;
type Modifier = (typeof modifiers)[number];
const modifierOf: Partial<Record<number, Modifier>> = {
    160: "Shift", 161: "Shift", 162: "Ctrl", 163: "Ctrl", 164: "Alt", 165: "Alt", 91: "Meta", 92: "Meta",
};

const escape = 27;

/** Makes a combination of the keys that are pressed one after the other. */
export class Combination {
    private readonly held = new Set<Modifier>();

    /** The combination once it is complete, or null when the player gives it up. The mouse's main buttons belong to the page. */
    press(key: number): string | null | undefined {
        const modifier = modifierOf[key];
        if (modifier) this.held.add(modifier);
        if (key === escape) return null;
        const name = names.get(key);
        return name && [...this.begun(), name].join("+");
    }
    release(key: number): undefined {
        const modifier = modifierOf[key];
        if (modifier) this.held.delete(modifier);
    }
    begun = () => modifiers.filter((modifier) => this.held.has(modifier));
}

const signs: Partial<Record<string, string>> = {
    Tilde: "`", Semicolon: ";", Plus: "=", Comma: ",", Minus: "-", Period: ".", Slash: "/",
    LBracket: "[", Backslash: "\\", RBracket: "]", Quote: "'", Left: "←", Up: "↑", Right: "→", Down: "↓", Meta: "Win",
};

/** What stands on the keys; `words` are those that differ between languages. */
export const keysOf = (combination: string, words: Partial<Record<string, string>>) =>
    combination ? combination.split("+").map((name) => words[name.trim()] ?? signs[name.trim()] ?? name.trim()) : [];
