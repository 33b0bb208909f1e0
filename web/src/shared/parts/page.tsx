import { Component, type ComponentChildren, type ErrorInfo, toChildArray } from "preact";
import { reportBrokenPart } from "../reports";
import { open, useHere, useScrollPosition } from "../router";
import { useTexts } from "../texts";
import type { Action } from "./button";
import { State } from "./state";
import * as texts from "./texts";

/** A link to another page of the window. */
export const Link = (props: { to: string; class?: string; current?: boolean; children: ComponentChildren }) => (
    <a
        class={props.class}
        href={`#${props.to}`}
        draggable={false}
        aria-current={props.current ? "page" : undefined}
        onClick={(event) => (event.preventDefault(), open(props.to))}
    >
        {props.children}
    </a>
);

/**
 * A page of the main window. `layout` "side" has a wide column and notes beside it, "list" a narrow one with details
 * beside it: give it two children, one for each column. The pages beside this one and the one above it show by
 * themselves; those beside each other are titled by their place, so that their tabs stay where they are. `settings` is
 * the group of settings that belongs to the page.
 */
export const Page = (props: {
    title?: string;
    settings?: string;
    layout?: "side" | "list" | "wide";
    children: ComponentChildren;
}) => {
    const t = useTexts(texts);
    const { tabs, title = props.title, parent } = useHere();
    const scroller = useScrollPosition<HTMLElement>();
    const { layout = "wide" } = props;
    return (
        <main class={`page ${layout}`} ref={scroller}>
            {title && (
                <header>
                    {parent && (
                        <Link class="parent" to={parent.address}>
                            ‹ {parent.name}
                        </Link>
                    )}
                    <h1>{title}</h1>
                    {tabs.length > 1 && (
                        <nav class="tabs">
                            {tabs.map(({ address, name, open }) => (
                                <Link to={address} current={open}>
                                    {name}
                                </Link>
                            ))}
                        </nav>
                    )}
                    {props.settings && (
                        <Link class="quiet" to={`/settings/${props.settings}`}>
                            {t.settings}
                        </Link>
                    )}
                </header>
            )}
            {layout === "wide" ? props.children : toChildArray(props.children).map((column) => <div class="column">{column}</div>)}
        </main>
    );
};

/** Keeps a fault in one part of a page from taking the others with it. */
export class Guard extends Component<{ children: ComponentChildren }, { broken: boolean }> {
    override state = { broken: false };

    override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
        reportBrokenPart(error, componentStack);
        this.setState({ broken: true });
    }

    render() {
        return this.state.broken ? <Broken again={() => this.setState({ broken: false })} /> : this.props.children;
    }
}

const Broken = ({ again }: { again: () => void }) => {
    const t = useTexts(texts);
    return <State kind="failed" text={t.broken} action={{ text: t.tryAgain, do: again }} />;
};

/** A part of a page. In the narrow column it is a card. */
export const Section = (props: { title?: string; note?: string; link?: Action; children: ComponentChildren }) => (
    <section class="section">
        {props.title && (
            <header>
                <h2>{props.title}</h2>
                {props.note && <small>{props.note}</small>}
                {props.link && (
                    <button type="button" class="quiet" onClick={() => void props.link!.do()}>
                        {props.link.text}
                    </button>
                )}
            </header>
        )}
        <Guard>{props.children}</Guard>
    </section>
);
