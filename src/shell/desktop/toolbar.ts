/** The tools at the right edge of the desktop workspace. */
import { attempt, recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { activeTool } from '../../objects/drawing/tool-state';
import { draw, html, icon, nothing, type TemplateResult } from '../../ui/markup';
import { markWhileLoading } from '../../ui/page-actions';
import { closeFlyout, openFlyout } from './flyout';
import { runToolbarItem } from './run-toolbar-item';
import { armedToolbarItem, type ToolbarItem, toolbarGroups } from './toolbar-items';

/** A tool of a plugin. */
export type PluginToolbarTool = {
  label: string;
  tooltip?: string;
  /**
   * Must be set for the button to work: a tool that leaves it out is drawn disabled.
   */
  enabled?: boolean;
  checked?: boolean;
  /**
   * May be left out or return undefined, and a general icon is used then.
   */
  icon?(size: number): Element | TemplateResult | undefined;
  run(): unknown;
};

const state = moduleState(() => ({ pluginTools: [] as PluginToolbarTool[] }));

/** Anything but a list takes them away. */
export function setPluginToolbarTools(tools: unknown): void {
  // The list is kept without checking its entries. The failures of an icon or a run are caught
  // where they are used.
  state.pluginTools = Array.isArray(tools) ? tools : [];
  drawToolbar();
}

export function drawToolbar(): void {
  const groups = toolbarGroups();
  // Yields at most one id, so a single button is lit even where the drawing mode fits several
  // tools. The groups are passed in to avoid building them twice.
  const armed = armedToolbarItem(activeTool(), groups.flat());
  const buttons = groups.map((group) => group.map((item) => toolButton(item, item.id === armed)));
  // Relies on the plugins' group being last, even when it is empty: [tools, flyouts, plugins]
  // becomes [tools, flyouts, plugin tools, plugins]. Empty groups may therefore be dropped only
  // afterwards, while drawing.
  buttons.splice(-1, 0, state.pluginTools.map(pluginButton)); // before the button of the plugins
  draw(
    'dskToolbar',
    html`${buttons.filter((group) => group.length > 0).map((group) => html`<div class="dsk-group">${group}</div>`)}`,
  );
}

/**
 * Draws one of two kinds of button. An item with a menu opens the flyout and names its tools in
 * the tip; any other runs directly and shows its key there, if it has one.
 */
function toolButton(item: ToolbarItem, isOn: boolean): TemplateResult {
  const { id, label, icon: glyph, key, only, menu } = item;
  const classes = ['dsk-btn', isOn ? 'on' : '', only ? `${only}-only` : ''].join(' ');
  const content = html`${icon(glyph, 22)}<span class="dsk-label">${label}</span>`;
  if (menu) {
    const tip = menu.map((entry) => entry.label).join(', ');
    // The flyout changes what `aria-expanded` says.
    return html`
      <button type="button" class=${classes} data-tb=${id} data-tip=${tip} aria-haspopup="menu" aria-expanded="false"
        @click=${({ currentTarget }: Event) => openFlyout(currentTarget as HTMLElement, label, menu)}>${content}</button>
    `;
  }
  // An open flyout is closed first, as it belongs to another button. Marking the button needs the
  // action's name, and an item without a call passes an empty one.
  const run = ({ currentTarget }: Event): void => {
    closeFlyout();
    markWhileLoading(currentTarget as Element, item.call?.[0] ?? '');
    void runToolbarItem(item);
  };
  return html`
    <button type="button" class=${classes} data-tb=${id} data-tip=${key ? `${label}   ${key}` : label}
      aria-pressed=${item.armed ? String(isOn) : nothing} @click=${run}>${content}</button>
  `;
}

function pluginButton(tool: PluginToolbarTool): TemplateResult {
  const run = (): void => {
    closeFlyout();
    // Plugin code may throw, and attempt keeps the error from leaving the click handler.
    void attempt('plugin-tool', () => tool.run());
  };
  return html`
    <button type="button" class=${`dsk-btn ${tool.checked ? 'active' : ''}`} data-tip=${tool.tooltip || tool.label}
      ?disabled=${!tool.enabled} @click=${run}>
      ${pluginIcon(tool)}<span class="dsk-label">${tool.label}</span>
    </button>
  `;
}

/**
 * Runs while the toolbar is being drawn, so an error that got out would stop the drawing of all
 * the buttons. It is recorded, and the general icon takes the place of the plugin's.
 */
function pluginIcon(tool: PluginToolbarTool): unknown {
  try {
    return tool.icon?.(20) ?? icon('extension', 22);
  } catch (error) {
    recordError(error, 'plugin-tool-icon');
    return icon('extension', 22);
  }
}
