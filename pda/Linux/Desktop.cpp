// Hands files and addresses to the desktop: open, mail, show in the file browser.
// Programs are started with a list of arguments, never through a shell.
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "base/System.h"

namespace {

using Arguments = std::vector<std::string>;

// -> process id, -1 when the program can't be started
pid_t Launch(const Arguments& arguments) {
    // The pointers lead into the strings of the caller's list, which must live until the spawn
    // returns. The closing null ends the list for the new program.
    std::vector<char*> argv;
    for (const std::string& a : arguments) argv.push_back(const_cast<char*>(a.c_str()));
    argv.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    // The program gets standard output and errors but no other open descriptor of ours, so it
    // can't keep our files, pipes or sockets open.
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    pid_t pid;
    // Searches PATH for the program. The result is an error number, not -1.
    const int failure = posix_spawnp(&pid, argv[0], &files, nullptr, argv.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    return failure ? -1 : pid;
}

// Reaps the child, which would otherwise stay as a zombie, and gives its exit code. A child ended
// by a signal gives -1, and so does a failed wait, because state then keeps its initial -1.
int Wait(pid_t pid) {
    int state = -1;
    while (waitpid(pid, &state, 0) < 0 && errno == EINTR) {
    }
    return WIFEXITED(state) ? WEXITSTATUS(state) : -1;
}

// Tells that the program can't open what it was given. One that works may last as long as its window.
void OpenWith(const Arguments& order, std::function<void()> tellFailure) {
    // The program starts on the caller's thread, while evaluating the captures; the waiting
    // happens on the detached one. So tellFailure runs on that background thread, perhaps long
    // after the caller has returned.
    std::thread([pid = Launch(order), start = std::chrono::steady_clock::now(),
                 tellFailure = std::move(tellFailure)] {
        constexpr std::chrono::minutes kOpenTime(1);
        const bool ok = pid > 0 && Wait(pid) == 0;
        // A program that ran for a minute or more before it failed did open something, so its exit
        // code is not reported.
        if (!ok && tellFailure && std::chrono::steady_clock::now() - start < kOpenTime) tellFailure();
    }).detach();
}

// Copies the TellNotOpened of this moment, so a later change of it doesn't affect programs already
// started.
void OpenByDesktop(const std::string& what) {
    OpenWith({"xdg-open", what}, [what, tell = TellNotOpened] {
        if (tell) tell(what.c_str());
    });
}

// A name that begins with "-" would be taken for an option.
std::string WithoutOption(const char* t) { return (*t == '-' ? "./" : "") + std::string(t); }

// Encodes byte by byte: a space becomes %20, and a two-byte UTF-8 letter becomes two groups such
// as %C3%A9. A comma becomes %2C, which matters because dbus-send splits its array arguments at
// commas.
std::string FileAddress(const std::string& path) {
    static constexpr char kDigits[] = "0123456789ABCDEF";
    std::string r = "file://";
    for (const unsigned char c : std::filesystem::absolute(path).string()) {
        if (std::isalnum(c) || std::strchr("/-._~", c))
            r += static_cast<char>(c);
        else
            (r += '%') += {kDigits[c >> 4], kDigits[c & 15]};
    }
    return r;
}

}  // namespace

std::function<void(const DString&)> TellNotOpened;

// Without wait, true means merely that the request was handed on; a failure arrives later through
// TellNotOpened. With wait, the caller blocks until xdg-open ends, and the result tells whether it
// succeeded.
bool Mac_ExecuteTask(const char*, const char* arg, bool wait) {
    if (!arg || !*arg) return false;
    const std::string what = WithoutOption(arg);
    if (!wait) return OpenByDesktop(what), true;
    const pid_t pid = Launch({"xdg-open", what});
    return pid > 0 && Wait(pid) == 0;
}

void Mac_RevealInFinder(const char* path) {
    if (!path || !*path) return;
    // File browsers answer a common call; where none does, its folder is opened.
    const Arguments show{"dbus-send",
                         "--session",
                         "--print-reply",
                         "--dest=org.freedesktop.FileManager1",
                         "/org/freedesktop/FileManager1",
                         "org.freedesktop.FileManager1.ShowItems",
                         "array:string:" + FileAddress(path),
                         "string:"};
    const std::string folder = std::filesystem::absolute(path).parent_path().string();
    // The call waits for a reply, so it runs on a thread of its own, with copies of both values
    // because this function returns at once.
    std::thread([show, folder] {
        const pid_t pid = Launch(show);
        if (pid <= 0 || Wait(pid) != 0) OpenByDesktop(folder);
    }).detach();
}

void Mac_SendMail(const char* file, std::function<void()> failure) {
    Mac_SendMailFull(file, "", "", "", std::move(failure));
}

void Mac_SendMailFull(const char* file, const char* to, const char* subject, const char* body,
                      std::function<void()> failure) {
    const auto textOr = [](const char* t, const std::string& fallback) {
        return t && *t ? std::string(t) : fallback;
    };
    const std::string attached = textOr(file, "");
    const std::string name = std::filesystem::path(attached).filename().string();
    Arguments words{"xdg-email", "--utf8"};
    words.insert(words.end(), {"--subject", textOr(subject, name.empty() ? "VarnoGPSPerdo" : name)});
    words.insert(words.end(), {"--body", textOr(body, "Sent by VarnoGPSPerdo")});
    if (!attached.empty())
        words.insert(words.end(), {"--attach", std::filesystem::absolute(attached).string()});
    // The address comes last, after the options. One that begins with "-" is left out, since it
    // would be read as an option, and the mail then opens without a recipient.
    if (to && *to && *to != '-') words.push_back(to);
    OpenWith(words, std::move(failure));
}
