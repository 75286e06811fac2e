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
    std::vector<char*> argv;
    for (const std::string& a : arguments) argv.push_back(const_cast<char*>(a.c_str()));
    argv.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    pid_t pid;
    const int failure = posix_spawnp(&pid, argv[0], &files, nullptr, argv.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    return failure ? -1 : pid;
}

int Wait(pid_t pid) {
    int estado = -1;
    while (waitpid(pid, &estado, 0) < 0 && errno == EINTR) {
    }
    return WIFEXITED(estado) ? WEXITSTATUS(estado) : -1;
}

// Tells that the program can't open what it was given. One that works may last as long as its window.
void OpenWith(const Arguments& order, std::function<void()> tellFailure) {
    std::thread([pid = Launch(order), start = std::chrono::steady_clock::now(),
                 tellFailure = std::move(tellFailure)] {
        constexpr std::chrono::minutes kOpenTime(1);
        const bool ok = pid > 0 && Wait(pid) == 0;
        if (!ok && tellFailure && std::chrono::steady_clock::now() - start < kOpenTime) tellFailure();
    }).detach();
}

void OpenByDesktop(const std::string& what) {
    OpenWith({"xdg-open", what}, [what, tell = TellNotOpened] {
        if (tell) tell(what.c_str());
    });
}

// A name that begins with "-" would be taken for an option.
std::string WithoutOption(const char* t) { return (*t == '-' ? "./" : "") + std::string(t); }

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
    const std::string carpeta = std::filesystem::absolute(path).parent_path().string();
    std::thread([show, carpeta] {
        const pid_t pid = Launch(show);
        if (pid <= 0 || Wait(pid) != 0) OpenByDesktop(carpeta);
    }).detach();
}

void Mac_SendMail(const char* fichero, std::function<void()> failure) {
    Mac_SendMailFull(fichero, "", "", "", std::move(failure));
}

void Mac_SendMailFull(const char* fichero, const char* to, const char* subject, const char* body,
                      std::function<void()> failure) {
    const auto texto = [](const char* t, const std::string& defecto) {
        return t && *t ? std::string(t) : defecto;
    };
    const std::string attached = texto(fichero, "");
    const std::string nombre = std::filesystem::path(attached).filename().string();
    Arguments orden{"xdg-email", "--utf8"};
    orden.insert(orden.end(), {"--subject", texto(subject, nombre.empty() ? "VarnoGPSPerdo" : nombre)});
    orden.insert(orden.end(), {"--body", texto(body, "Sent by VarnoGPSPerdo")});
    if (!attached.empty())
        orden.insert(orden.end(), {"--attach", std::filesystem::absolute(attached).string()});
    if (to && *to && *to != '-') orden.push_back(to);
    OpenWith(orden, std::move(failure));
}
