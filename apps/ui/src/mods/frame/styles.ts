/** The look of what a mod draws; its colours come from the window. */
export const styles = `
* {
  box-sizing: border-box;
}
html {
  height: 100%;
  overflow: hidden auto;
  scrollbar-width: none;
}
body {
  display: flex;
  min-height: 100%;
  margin: 0;
  color: var(--text);
  font: 400 13px / 1.4 Inter, system-ui, sans-serif;
}
#root {
  flex: 1;
  min-width: 0;
}
button {
  min-height: 28px;
  white-space: nowrap;
  padding: 0 8px;
  border: 0;
  border-radius: 7px;
  background: var(--hover);
  color: inherit;
  font: inherit;
  font-weight: 550;
}
button:hover {
  background: var(--pressed);
}
button.primary,
button[aria-pressed="true"] {
  background: var(--accent);
  color: var(--palette);
}
button:disabled {
  opacity: 0.4;
}
:focus-visible {
  outline: 2px solid var(--accent);
  outline-offset: 1px;
}
.progress {
  overflow: hidden;
  height: 4px;
  border-radius: 2px;
  background: var(--pressed);
}
.progress > div {
  height: 100%;
  border-radius: 2px;
  background: var(--accent);
  transition: width 200ms;
}
.problem {
  padding: 8px;
  color: var(--text-muted);
  font-size: 12px;
}
@media (prefers-reduced-motion: reduce) {
  * {
    transition: none !important;
  }
}
`
