import { useRef, useState } from "preact/hooks";
import { Figure } from "../../companion/figure";
import type { Failure } from "../../shared/call";
import { lookOf, type LookPackage } from "../../shared/companion_look";
import { wordsFor } from "../../shared/errors";
import { ask, LongChoice, Row } from "../../shared/parts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import "./look_choice.css";
import { readLook } from "./look_file";
import * as texts from "./look_texts";
import { install, looks, olderOf, remove, removeDamaged, type RemovedLook, restore, setDisabled, update, wear } from "./looks";

const own = "";
const titleOfDamaged = (segment: string) => segment.replace("@", " ");
const title = ({ name, version }: { name: string; version: string }) => `${name} ${version}`;

const Shown = ({ look }: { look: LookPackage }) => (
    <span class="look-picture">
        <img class="look" src={lookOf(look).idle} alt="" draggable={false} />
    </span>
);

/** Those that were removed, behind a line that unfolds them. */
const Removed = ({ all, bringBack }: { all: readonly RemovedLook[]; bringBack: (look: RemovedLook) => void }) => {
    const t = useTexts(texts);
    const [isOpen, setOpen] = useState(false);
    if (!all.length) return null;
    return (
        <div class="removed-looks">
            <button type="button" class="quiet" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
                {t.removed(all.length)}
            </button>
            {isOpen && (
                <ul>
                    {all.map((look) => (
                        <li key={look.archiveSegment}>
                            {title(look)}
                            <button type="button" class="quiet" aria-label={`${t.restore}: ${title(look)}`} onClick={() => bringBack(look)}>
                                {t.restore}
                            </button>
                        </li>
                    ))}
                </ul>
            )}
        </div>
    );
};

/** Which pictures the companion's figure consists of. */
export const LookChoice = () => {
    const t = useTexts(texts);
    const { value } = useSource(looks);
    const [done, setDone] = useState<string>();
    const [failure, setFailure] = useState<Failure>();
    const picked = useRef<HTMLInputElement>(null);
    if (!value) return null;

    const attempt = (act: () => Promise<string | void>) => {
        setFailure(undefined);
        setDone(undefined);
        act().then((said) => setDone(said ?? undefined), setFailure);
    };
    const add = async (file: File) => {
        setDone(t.reading);
        const look = await readLook(file);
        setDone(undefined);
        const older = olderOf(value, look);
        const question = older
            ? { title: t.askUpdate(look.name, look.version), text: t.oldStays(older.version), yes: t.yesUpdate }
            : { title: t.askAdd(look.name, look.version), yes: t.yesAdd };
        if (!(await ask(question))) return;
        await (older ? update(older, look) : install(look));
        return t.added(look.name);
    };
    const takeAway = async (look: LookPackage) => {
        if (await ask({ title: t.askRemove(look.name), text: t.canComeBack, yes: t.remove })) await remove(look);
    };
    const takeDamagedAway = async (segment: string) => {
        if (await ask({ title: t.askRemove(titleOfDamaged(segment)), yes: t.remove })) await removeDamaged(segment);
    };

    const notes = (look: LookPackage) => (look.disabled ? t.disabled : look.missingInstalledAssetCount ? t.damaged : undefined);
    const options = [
        { value: own, text: t.own, picture: <span class="look-picture"><Figure temper="viviro" posture="rest" /></span> },
        ...value.installed.map((look) => ({
            value: look.packageSegment,
            text: title(look),
            note: notes(look),
            picture: <Shown look={look} />,
            actions: [
                { text: look.disabled ? t.enable : t.disable, do: () => attempt(() => setDisabled(look, !look.disabled)) },
                { text: t.remove, do: () => attempt(() => takeAway(look)) },
            ],
        })),
        ...value.damaged.map((segment) => ({
            value: segment,
            text: titleOfDamaged(segment),
            note: t.damaged,
            picture: <span class="look-picture" />,
            actions: [{ text: t.remove, do: () => attempt(() => takeDamagedAway(segment)) }],
        })),
    ];
    const failed = failure ? wordsFor(failure, t.errors) : value.isWornDamaged ? t.wornDamaged : undefined;
    if (options.length === 1 && !value.canAdd && !value.removed.length && !failed) return null; // nothing to choose from
    return (
        <Row group tall label={t.look} note={t.note} done={done} failed={failed}>
            <LongChoice
                label={t.look}
                value={value.worn ?? own}
                options={options}
                change={(segment) => attempt(() => wear(segment))}
                other={value.canAdd ? { text: t.add, do: () => picked.current!.click() } : undefined}
            />
            <input
                ref={picked}
                type="file"
                accept=".zip,application/zip"
                hidden
                onChange={({ currentTarget }) => {
                    const [file] = currentTarget.files ?? [];
                    if (file) attempt(() => add(file));
                    currentTarget.value = ""; // the same one may be chosen again
                }}
            />
            <Removed all={value.removed} bringBack={(look) => attempt(() => restore(look))} />
        </Row>
    );
};
