/*
 * Plays a handed-in clip from its stored address, as sound or as video. A clip of the video kind
 * starts in a video element and moves to an audio element once its metadata shows no picture.
 */
import { useState } from 'react'
import type { SubmitFile } from '../../common/records/assignment'
import { fileAddress } from '../../common/text/fileAddress'
import { findLength } from './findLength'
import styles from './AttachmentList.module.css'

/** Plays a clip that was handed in. */
export function AttachmentPlayer({ file }: { file: SubmitFile }) {
  // Some clips are called videos but hold nothing to see.
  const [blind, setBlind] = useState(false)
  const src = fileAddress(file.name)
  // Recordings of both kinds can be webm, so the kind alone doesn't prove that there is a picture.
  if (file.kind === 'audio' || blind)
    return (
      <audio
        controls
        preload="metadata"
        src={src}
        aria-label={file.label}
        className={styles.player}
        onLoadedMetadata={({ currentTarget }) => findLength(currentTarget)}
      />
    )
  return (
    <video
      controls
      playsInline
      preload="metadata"
      data-act="submit-file-player"
      src={src}
      aria-label={file.label}
      className={styles.player}
      onLoadedMetadata={({ currentTarget }) => {
        // The width is known only once the metadata has loaded; 0 means there is no video track to
        // show.
        setBlind(currentTarget.videoWidth === 0)
        findLength(currentTarget)
      }}
    />
  )
}
