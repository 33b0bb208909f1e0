import type { ComponentChildren } from "preact";

/** What a text can be followed by: a button that does something, or a link to another page. */
export interface Action {
    text: string;
    do: () => unknown;
}

/** `main` is for the one thing that a page is there for. In a dialog, Enter presses the one with `first`. */
export const Button = (props: {
    main?: boolean;
    danger?: boolean;
    disabled?: boolean;
    first?: boolean;
    do: () => unknown;
    children: ComponentChildren;
}) => (
    <button
        type="button"
        class={`button ${props.main ? "main" : ""} ${props.danger ? "danger" : ""}`}
        disabled={props.disabled}
        autofocus={props.first}
        onClick={() => void props.do()}
    >
        {props.children}
    </button>
);
