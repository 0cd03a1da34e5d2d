/** Opens a project in the editor; resolves to {destroy()}. */
export async function mountEditor() {
  throw new Error('The editor is not available yet in this version of Ovrel.');
}
