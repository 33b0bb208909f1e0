import { type ComponentChildren, Fragment, type VNode } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";

const step: Partial<Record<string, -1 | 1>> = { ArrowUp: -1, ArrowDown: 1 };

/** Arrows go from line to line; Enter, as everywhere, does what a click does. */
const walk = (event: KeyboardEvent & { currentTarget: HTMLElement }) => {
    const by = step[event.key];
    if (!by) return;
    const lines = [...event.currentTarget.querySelectorAll<HTMLElement>(":scope > li > button")];
    const next = lines[lines.indexOf(document.activeElement as HTMLElement) + by];
    if (!next) return;
    event.preventDefault();
    next.focus();
};

/** Asks for more when its place comes into view. */
const End = ({ more, length }: { more: () => unknown; length: number }) => {
    const place = useRef<HTMLLIElement>(null);
    const latest = useRef(more);
    latest.current = more;
    useLayoutEffect(() => {
        const seen = new IntersectionObserver(([entry]) => entry!.isIntersecting && void latest.current(), { rootMargin: "300px" });
        seen.observe(place.current!);
        return () => seen.disconnect();
    }, [length]);
    return <li ref={place} aria-hidden="true" />;
};

/**
 * `row` draws an item and gives it a `key`; `selected` is the key of the one that is shown beside the list. `more`
 * loads what comes next, while the player scrolls; leave it out at the end. `above` draws what stands between an item
 * and the one before it, such as the day on which both begin to differ.
 */
export const List = <T,>(props: {
    items: readonly T[];
    row: (item: T) => VNode;
    above?: (item: T, before?: T) => ComponentChildren;
    selected?: string | number;
    open?: (item: T) => unknown;
    more?: () => unknown;
}) => (
    <ul class="list" onKeyDown={walk}>
        {props.items.map((item, index) => {
            const row = props.row(item);
            const above = props.above?.(item, props.items[index - 1]);
            return (
                <Fragment key={row.key}>
                    {above && <li class="above">{above}</li>}
                    <li>
                        {props.open ? (
                            <button type="button" class="line" aria-current={row.key === props.selected} onClick={() => void props.open!(item)}>
                                {row}
                            </button>
                        ) : (
                            <div class="line">{row}</div>
                        )}
                    </li>
                </Fragment>
            );
        })}
        {props.more && <End more={props.more} length={props.items.length} />}
    </ul>
);

export interface Column<T> {
    name: string;
    of: (row: T) => ComponentChildren;
    /** Numbers stand at the right, under each other. */
    number?: boolean;
}

export const Table = <T,>({ columns, rows }: { columns: readonly Column<T>[]; rows: readonly T[] }) => (
    <table class="table">
        <thead>
            <tr>
                {columns.map(({ name, number }) => (
                    <th class={number ? "number" : ""}>{name}</th>
                ))}
            </tr>
        </thead>
        <tbody>
            {rows.map((row) => (
                <tr>
                    {columns.map((column) => (
                        <td class={column.number ? "number" : ""}>{column.of(row)}</td>
                    ))}
                </tr>
            ))}
        </tbody>
    </table>
);
