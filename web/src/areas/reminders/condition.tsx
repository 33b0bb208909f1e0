import categories from "item-categories";
import items from "item-names";
import { useState } from "preact/hooks";
import { matchTime } from "../../shared/formats";
import { OneOf, type Option } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { championOptions } from "./champions";
import * as texts from "./condition_texts";
import { inLanguage, more, sentenceOf, shown, wordsOf } from "./condition_words";
import { numberIn, optionsOf, partsOf, readNumber, slotOf } from "./conditions";
import type { Condition } from "./reminder_library";

interface NumberProps {
    label: string;
    value: number;
    min: number;
    max: number;
    whole?: boolean;
    isMoment?: boolean;
    isMatchTime?: boolean;
    unit?: string;
    change: (value: number) => void;
}

/** A number among words. What is out of its bounds becomes the nearest that isn't. */
export const NumberWord = ({ label, value, min, max, whole = true, isMoment, isMatchTime, unit = "", change }: NumberProps) => {
    const format = (number: number) => (isMoment ? matchTime(number) : String(number));
    const [written, write] = useState<string>();
    const text = written ?? format(value);
    const finish = () => {
        const read = written === undefined ? undefined : readNumber(written, isMatchTime);
        write(undefined);
        if (read === undefined) return;
        const within = Math.min(max, Math.max(min, whole ? Math.round(read) : read));
        if (within !== value) change(within);
    };
    return (
        <span class="word number">
            <input
                type="text"
                aria-label={label}
                title={`${format(min)} – ${format(max)}${unit}`}
                style={{ width: `${Math.max(2, text.length)}ch` }}
                value={text}
                onInput={(event) => write(event.currentTarget.value)}
                onKeyDown={(event) => event.key === "Enter" && event.currentTarget.blur()}
                onBlur={finish}
            />
            {unit}
        </span>
    );
};

const itemOptions = (): Option[] => items.map(([id, zh, en]) => ({ value: String(id), text: inLanguage(zh, en), also: `${zh} ${en}` }));

const SlotWord = (props: { condition: Condition; form: string; slot: string; change: (to: Condition) => void }) => {
    const { condition, form, slot, change } = props;
    const t = useTexts(texts);
    const text = shown(t, condition, slot);
    const number = numberIn(condition, slot);
    if (number)
        return <NumberWord {...number} label={text} unit={t.units[number.unit]} change={(to) => change(number.write(to))} />;
    if (slot === "champion")
        return (
            <OneOf label={text} text={text} options={championOptions()} change={(championKey) => change({ ...condition, championKey })} />
        );
    if (slot === "item") {
        const { nameContains: _, ...rest } = condition;
        const choose = (id: string) => change({ ...(rest as Condition), itemId: Number(id) });
        return <OneOf label={text} text={text} value={String(condition.itemId)} options={itemOptions()} change={choose} />;
    }
    const isCategory = condition.kind === "item" && slot === "category";
    const names = isCategory
        ? Object.fromEntries(Object.entries(categories).map(([name, texts]) => [name, inLanguage(texts!.zh, texts!.en)]))
        : wordsOf(t, slot);
    const options = (isCategory ? Object.keys(names) : optionsOf(form, slot, names)).map((value) => ({ value, text: names[value] ?? value }));
    const { read, write } = slotOf(slot);
    return <OneOf label={text} text={text} value={read(condition)} options={options} change={(value) => change(write(condition, value))} />;
};

/** A condition in words, of which the player can change those that matter. */
export const ConditionWords = ({ condition, change }: { condition: Condition; change: (to: Condition) => void }) => {
    const t = useTexts(texts);
    const found = sentenceOf(t, condition);
    if (!found) return <span>{t.unknown}</span>;
    return (
        <span class="sentence">
            {partsOf(found.sentence).map((part) =>
                "slot" in part ? (
                    <SlotWord key={part.slot} condition={condition} form={found.form} slot={part.slot} change={change} />
                ) : (
                    part.text
                ),
            )}
            {more(t, condition, found.sentence)}
        </span>
    );
};
