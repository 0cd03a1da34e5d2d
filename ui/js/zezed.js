/** Opens a composition in its workspace; resolves to {destroy()}. */
export async function mountZezed() {
  throw new Error('Compositions are not available yet in this version of Ovrel.');
}
