/*
 * Plays a sound by starting an external player as a child process with its output sent to
 * /dev/null, then waits for it or leaves it running. The process id of a background player is kept
 * between calls, so that a later call can collect it.
 */
#include "platform/sound.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/options.h"
#include "platform/paths.h"

extern char** environ;

bool PlaySoundFile(const std::string& file, Playback playback)
{
    static pid_t lastPlayer = 0;
    // A finished child stays a zombie until it is waited for. WNOHANG returns 0 while it still
    // plays, and then its id is kept.
    if (lastPlayer > 0 && waitpid(lastPlayer, nullptr, WNOHANG) != 0) {
        lastPlayer = 0;
    }
    const std::string path = Paths().programDir + "bin/" + file;
    if (Options().sound == 0 || access(path.c_str(), R_OK) != 0) {
        return false;
    }

    posix_spawn_file_actions_t silent;
    posix_spawn_file_actions_init(&silent);
    posix_spawn_file_actions_addopen(&silent, 1, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addopen(&silent, 2, "/dev/null", O_WRONLY, 0);
    pid_t player = 0;
    for (const char* name : {"pw-play", "paplay", "aplay"}) {
        char* const arguments[] = {const_cast<char*>(name), const_cast<char*>(path.c_str()), nullptr};
        // A nonzero result means that this player could not be started, so the next name gets its
        // turn; player is set back to 0 to mark that none runs.
        if (posix_spawnp(&player, name, &silent, nullptr, arguments, environ) == 0) {
            break;
        }
        player = 0;
    }
    posix_spawn_file_actions_destroy(&silent);
    if (player == 0) {
        return false;
    }
    if (playback == Playback::Wait) {
        waitpid(player, nullptr, 0);
    } else {
        lastPlayer = player;
    }
    return true;
}
