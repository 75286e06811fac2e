#include "support/RunningProgram.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <memory>
#include <set>

namespace {

using Pantalla = std::unique_ptr<Display, int (*)(Display*)>;

Pantalla Abre() {
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });  // windows may go while we look
    return {XOpenDisplay(nullptr), XCloseDisplay};
}

void Busca(Display* d, Window w, std::vector<RunningProgram::Ventana>& v) {
    XWindowAttributes a;
    char* nombre = nullptr;
    if (!XGetWindowAttributes(d, w, &a) || a.map_state != IsViewable) return;
    if (XFetchName(d, w, &nombre) && nombre) {
        const bool suya = std::string(nombre) == RunningProgram::titulo;
        XFree(nombre);
        if (suya) {
            int x = 0, y = 0;
            Window hijo;
            XTranslateCoordinates(d, w, a.root, 0, 0, &x, &y, &hijo);
            v.push_back({w, x, y, a.width, a.height});
            return;
        }
    }
    Window raiz, padre, *hijas = nullptr;
    unsigned n = 0;
    if (!XQueryTree(d, w, &raiz, &padre, &hijas, &n)) return;
    for (unsigned i = 0; i < n; i++) Busca(d, hijas[i], v);
    if (hijas) XFree(hijas);
}

void Espera(int ms) { usleep(static_cast<useconds_t>(ms) * 1000); }

}  // namespace

RunningProgram::RunningProgram(std::vector<std::string> argumentos, const std::string& carpeta,
                   const std::map<std::string, std::string>& entorno) {
    const std::string programa = (carpeta.empty() ? std::string(BUILD_FOLDER) : carpeta) + "/VarnoGPSPerdo";
    std::vector<char*> argv = {const_cast<char*>(programa.c_str())};
    for (std::string& a : argumentos) argv.push_back(a.data());
    argv.push_back(nullptr);
    pid_ = fork();
    if (pid_) {
        setpgid(pid_, pid_);
        return;
    }
    setpgid(0, 0);
    for (const auto& [nombre, valor] : entorno) setenv(nombre.c_str(), valor.c_str(), 1);
    execv(programa.c_str(), argv.data());
    _exit(127);
}

RunningProgram::~RunningProgram() {
    if (pid_ <= 0) return;
    kill(-pid_, SIGKILL);
    waitpid(pid_, nullptr, 0);
}

std::vector<RunningProgram::Ventana> RunningProgram::Ventanas() const {
    std::vector<Ventana> v;
    if (const Pantalla d = Abre()) Busca(d.get(), DefaultRootWindow(d.get()), v);
    return v;
}

bool RunningProgram::Espera_Ventanas(size_t n, int ms) const {
    for (; Ventanas().size() != n; ms -= 5) {
        if (ms < 0) return false;
        Espera(5);
    }
    return true;
}

unsigned RunningProgram::Pixel(int x, int y) {
    const std::vector<unsigned> fila = Fila(x, y, 1);
    return fila.empty() ? 0 : fila[0];
}

std::vector<unsigned> RunningProgram::Fila(int x, int y, int ancho) {
    const Pantalla d = Abre();
    XImage* imagen =
        d ? XGetImage(d.get(), DefaultRootWindow(d.get()), x, y, unsigned(ancho), 1, AllPlanes, ZPixmap)
          : nullptr;
    if (!imagen) return {};
    std::vector<unsigned> fila;
    for (int i = 0; i < ancho; i++) fila.push_back(static_cast<unsigned>(XGetPixel(imagen, i, 0)) & 0xFFFFFF);
    XDestroyImage(imagen);
    return fila;
}

size_t RunningProgram::Colores(int x, int y, int ancho, int alto) {
    const Pantalla d = Abre();
    XImage* imagen = d ? XGetImage(d.get(), DefaultRootWindow(d.get()), x, y, static_cast<unsigned>(ancho),
                                   static_cast<unsigned>(alto), AllPlanes, ZPixmap)
                       : nullptr;
    if (!imagen) return 0;
    std::set<unsigned long> colores;
    for (int i = 0; i < ancho; i++)
        for (int j = 0; j < alto; j++) colores.insert(XGetPixel(imagen, i, j));
    XDestroyImage(imagen);
    return colores.size();
}

void RunningProgram::Teclas(const std::string& teclas) {
    if (system(("xdotool key --clearmodifiers " + teclas).c_str()) != 0) abort();
}

void RunningProgram::Foto(const char* nombre) {
    if (const char* carpeta = getenv("PICTURES"))
        if (system((std::string("import -window root '") + carpeta + "/" + nombre + ".png'").c_str()) != 0)
            abort();
}

void RunningProgram::Cierra() const {
    if (system((std::string("wmctrl -c ") + titulo).c_str()) != 0) abort();
}

int RunningProgram::Espera_Fin(int ms) {
    int estado = 0;
    for (; waitpid(pid_, &estado, WNOHANG) == 0; ms -= 10) {
        if (ms < 0) return -1;
        Espera(10);
    }
    const int grupo = pid_;
    pid_ = -1;
    grupo_ = grupo;
    return WIFEXITED(estado) ? WEXITSTATUS(estado) : -1;
}

bool RunningProgram::Queda_Algo() const { return grupo_ > 0 && kill(-grupo_, 0) == 0; }
