/** Puts a text on the clipboard; false if it can't. The newer way asks for a permission that the program's pages lack. */
export const copyText = (text: string) => {
    const field = document.createElement("textarea");
    field.value = text;
    document.body.append(field);
    field.select();
    const copied = document.execCommand("copy");
    field.remove();
    return copied;
};
