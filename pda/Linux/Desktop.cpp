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

using Argumentos = std::vector<std::string>;

// -> process id, -1 when the program can't be started
pid_t Lanza(const Argumentos& argumentos) {
    std::vector<char*> argv;
    for (const std::string& a : argumentos) argv.push_back(const_cast<char*>(a.c_str()));
    argv.push_back(nullptr);

    posix_spawn_file_actions_t ficheros;
    posix_spawn_file_actions_init(&ficheros);
    posix_spawn_file_actions_addopen(&ficheros, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&ficheros, STDERR_FILENO + 1);
    pid_t pid;
    const int fallo = posix_spawnp(&pid, argv[0], &ficheros, nullptr, argv.data(), environ);
    posix_spawn_file_actions_destroy(&ficheros);
    return fallo ? -1 : pid;
}

int Espera(pid_t pid) {
    int estado = -1;
    while (waitpid(pid, &estado, 0) < 0 && errno == EINTR) {
    }
    return WIFEXITED(estado) ? WEXITSTATUS(estado) : -1;
}

bool Lanza_y_Olvida(const Argumentos& argumentos) {
    const pid_t pid = Lanza(argumentos);
    if (pid > 0) std::thread(Espera, pid).detach();
    return pid > 0;
}

// A name that begins with "-" would be taken for an option.
std::string Sin_Opcion(const char* t) { return (*t == '-' ? "./" : "") + std::string(t); }

std::string Direccion_Fichero(const std::string& path) {
    static constexpr char cifras[] = "0123456789ABCDEF";
    std::string r = "file://";
    for (const unsigned char c : std::filesystem::absolute(path).string()) {
        if (std::isalnum(c) || std::strchr("/-._~", c))
            r += static_cast<char>(c);
        else
            (r += '%') += {cifras[c >> 4], cifras[c & 15]};
    }
    return r;
}

}  // namespace

bool Mac_ExecuteTask(const char*, const char* arg, bool espera) {
    if (!arg || !*arg) return false;
    const Argumentos orden{"xdg-open", Sin_Opcion(arg)};
    if (!espera) return Lanza_y_Olvida(orden);
    const pid_t pid = Lanza(orden);
    return pid > 0 && Espera(pid) == 0;
}

void Mac_RevealInFinder(const char* path) {
    if (!path || !*path) return;
    // File browsers answer a common call; where none does, its folder is opened.
    const Argumentos muestra{"dbus-send",
                             "--session",
                             "--print-reply",
                             "--dest=org.freedesktop.FileManager1",
                             "/org/freedesktop/FileManager1",
                             "org.freedesktop.FileManager1.ShowItems",
                             "array:string:" + Direccion_Fichero(path),
                             "string:"};
    const std::string carpeta = std::filesystem::absolute(path).parent_path().string();
    std::thread([muestra, carpeta] {
        const pid_t pid = Lanza(muestra);
        if (pid > 0 && Espera(pid) == 0) return;
        const pid_t otro = Lanza({"xdg-open", carpeta});
        if (otro > 0) Espera(otro);
    }).detach();
}

void Mac_SendMail(const char* fichero, std::function<void()> fallo) {
    Mac_SendMailFull(fichero, "", "", "", std::move(fallo));
}

void Mac_SendMailFull(const char* fichero, const char* para, const char* asunto, const char* cuerpo,
                      std::function<void()> fallo) {
    const auto texto = [](const char* t, const std::string& defecto) {
        return t && *t ? std::string(t) : defecto;
    };
    const std::string adjunto = texto(fichero, "");
    const std::string nombre = std::filesystem::path(adjunto).filename().string();
    Argumentos orden{"xdg-email", "--utf8"};
    orden.insert(orden.end(), {"--subject", texto(asunto, nombre.empty() ? "VarnoGPSPerdo" : nombre)});
    orden.insert(orden.end(), {"--body", texto(cuerpo, "Sent by VarnoGPSPerdo")});
    if (!adjunto.empty())
        orden.insert(orden.end(), {"--attach", std::filesystem::absolute(adjunto).string()});
    if (para && *para && *para != '-') orden.push_back(para);
    // It may last as long as the mail program, which then is sure to have opened.
    std::thread([pid = Lanza(orden), inicio = std::chrono::steady_clock::now(), fallo = std::move(fallo)] {
        constexpr std::chrono::minutes abierto(1);
        const bool bien = pid > 0 && Espera(pid) == 0;
        if (!bien && fallo && std::chrono::steady_clock::now() - inicio < abierto) fallo();
    }).detach();
}
