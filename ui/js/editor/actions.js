// Long actions of the editor: import, captions, pause cutting. Each runs once at a time.
import { api } from '../api.js';
import { seqIdOf } from '../captions/captions-gate.js';
import { count } from '../format.js';
import { runJob } from '../jobs.js';
import { addImportedMedia, mediaName } from '../ops.js';
import { importText } from '../project-panel/pj-model.js';
import { currentFolder } from '../project-panel/pj-state.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';

/** `ctx` gives fitTimeline(). */
export function createActions(S, ctx) {
  const running = new Set();

  /** Runs `work` unless an action of that name runs; shows its failure. */
  async function once(name, work) {
    if (running.has(name)) {
      toast(`Please wait for the current ${name} to finish.`);
      return null;
    }
    running.add(name);
    S.emit('busy', [...running]);
    try {
      return await work();
    } catch (error) {
      if (!error.cancelled) toast(error.message || 'Something went wrong.', { kind: 'err' });
      return null;
    } finally {
      running.delete(name);
      S.emit('busy', [...running]);
    }
  }

  function take(result) {
    const media = result?.media ?? [];
    const known = new Set(S.root.media.map(({ id }) => id));
    const already = media.filter(({ id }) => known.has(id)).length;
    const stats = { fresh: 0, folders: 0 };
    const opts = { folder: currentFolder(S), placement: result?.placement, stats };
    if (addImportedMedia(S, media, opts)) {
      ctx.fitTimeline();
      S.seek(0);
    }
    return { media, already, stats };
  }

  const importPaths = (paths) =>
    paths?.length
      ? once('import', async () => {
          const args = { projectId: S.id, paths, folders: true };
          const result = await runJob('media.import', args, { title: 'Importing…' });
          const { media, already, stats } = take(result);
          if (result?.skipped !== undefined) {
            const skipped = Array.isArray(result.skipped) ? result.skipped.length : result.skipped;
            const facts = {
              added: stats.fresh,
              folders: stats.folders,
              skipped: skipped || 0,
              already,
              truncated: !!result.truncated,
            };
            const clean = facts.added && !facts.skipped && !already && !facts.truncated;
            toast(
              importText(facts),
              clean ? { kind: 'ok', timeout: 4500 } : { kind: 'info', timeout: 9000 },
            );
          } else if (media.length) {
            const what = media.length === 1 ? media[0].name : `${media.length} files`;
            toast(`Imported ${what}.`, { kind: 'ok', timeout: 3500 });
          }
          return media;
        })
      : null;

  const importUrl = (url) =>
    once('import', async () => {
      const clean = url.trim().replace(/^[^:]+/, (scheme) => scheme.toLowerCase());
      const args = { projectId: S.id, url: clean };
      const { media } = take(await runJob('media.importUrl', args, { title: 'Downloading…' }));
      if (media.length) toast(`Added ${media[0].name}.`, { kind: 'ok', timeout: 3500 });
      return media;
    });

  async function picked(method, args, pathsOf) {
    try {
      const paths = pathsOf(await api(method, args));
      return paths?.length ? await importPaths(paths) : null;
    } catch (error) {
      toast(error.message, { kind: 'err' });
      return null;
    }
  }

  const pickAndImport = (kind = 'media') =>
    picked('app.pickFiles', { kind, multiple: true }, (answer) => answer?.paths);
  const pickFolderAndImport = () =>
    picked('app.pickFolder', {}, (answer) => answer?.path && [answer.path]);

  const transcribe = (mediaId, language) =>
    once('captions', async () => {
      S.captionsJob = seqIdOf(S.project);
      S.emit('change', { label: 'Captions', live: false, same: true });
      let words;
      try {
        const args = { projectId: S.id, mediaId, language };
        const result = await runJob('captions.transcribe', args, { title: 'Making captions…' });
        words = Array.isArray(result) ? result : result?.words;
      } finally {
        S.captionsJob = null;
        S.emit('change', { label: 'Captions', live: false, same: true });
      }
      if (!words?.length) {
        toast('No speech was found in this video.');
        return null;
      }
      if (!S.media(mediaId)) return null; // deleted meanwhile
      S.edit('Auto captions', (project) => M.replaceWords(project, mediaId, words, language));
      toast(`Captions are ready: ${words.length} words.`, { kind: 'ok' });
      return words;
    });

  function undoCut() {
    if (S.lastUndoLabel === 'Auto cut') S.undo();
    else toast('Use Undo in the timeline bar to step back.');
  }

  const autoCut = ({ mediaId, minPause, fillers }) =>
    once('auto cut', async () => {
      const words = S.root.captions.words
        .filter((word) => word.media === mediaId)
        .map(({ id, text, start, end }) => ({ id, text, start, end }));
      const options = { mode: fillers ? 'fillers' : 'pauses', minPause };
      const plan = await runJob(
        'autocut.run',
        { projectId: S.id, mediaId, words, options },
        { title: 'Cutting pauses…' },
      );
      if (!plan?.keep?.length) {
        toast('Nothing to keep was found. Try a longer pause length.');
        return null;
      }
      if (!S.project.clips.some((clip) => clip.media === mediaId)) {
        toast(`${mediaName(S, mediaId)} is not on the main video layer any more.`);
        return null;
      }
      let removed;
      S.edit('Auto cut', (project) => {
        removed = M.cutPauses(project, mediaId, plan.keep);
      });
      if (!(removed.seconds > 0.05)) {
        toast('No pauses this long were found. Try a shorter pause length.');
        return null;
      }
      S.clearSelection();
      ctx.fitTimeline();
      S.seek(S.time);
      const cuts = count(removed.cuts, 'cut');
      toast(`Removed ${Math.round(removed.seconds)} s in ${cuts}`, {
        timeout: 15000,
        action: { label: 'Undo', run: undoCut },
      });
      return plan;
    });

  return {
    importPaths,
    importUrl,
    pickAndImport,
    pickFolderAndImport,
    transcribe,
    autoCut,
    isBusy: (name) => running.has(name),
  };
}
