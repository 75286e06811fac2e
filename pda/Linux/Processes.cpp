// Runs the program's companions.
#include "base/Processes.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <chrono>

// Gives what the program wrote to its standard output. A failed start, a nonzero exit code or a
// timeout gives an empty string, and partial output is dropped.
std::string OutputOf(const char* program, const char* argument, int ms) {
    using namespace std::chrono;
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return {};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    // The copy on standard output loses the close-on-exec flag, while the two original ends vanish
    // from the child.
    posix_spawn_file_actions_adddup2(&files, ends[1], STDOUT_FILENO);
    char* const arguments[] = {const_cast<char*>(program), const_cast<char*>(argument), nullptr};
    pid_t child = -1;
    const bool started = posix_spawn(&child, program, &files, nullptr, arguments, environ) == 0;
    posix_spawn_file_actions_destroy(&files);
    // While we held this end open, the read below would never report the end of the output.
    close(ends[1]);

    std::string output;
    const auto deadline = steady_clock::now() + milliseconds(ms);
    for (ssize_t count = 1; started && count != 0;) {
        std::array<char, 4096> block;
        pollfd wait{ends[0], POLLIN, 0};
        const auto left = ceil<milliseconds>(deadline - steady_clock::now()).count();
        const int ready = left > 0 ? poll(&wait, 1, int(left)) : 0;
        if (ready < 0 && errno == EINTR) continue;
        count = ready > 0 ? read(ends[0], block.data(), block.size()) : 0;
        if (count > 0) output.append(block.data(), size_t(count));
        // After a timeout or a failed poll the child is killed, so that waitpid below doesn't wait
        // for it to finish by itself. The count of 0 ends the loop.
        if (ready <= 0) kill(child, SIGKILL);
    }
    close(ends[0]);
    int status = -1;
    while (started && waitpid(child, &status, 0) < 0 && errno == EINTR) continue;
    return started && WIFEXITED(status) && WEXITSTATUS(status) == 0 ? output : "";
}

// Replaces the running process and so returns only on failure. The program must be a path, as PATH
// isn't searched.
void BecomeProgram(const char* program, char** arguments) { execv(program, arguments); }
