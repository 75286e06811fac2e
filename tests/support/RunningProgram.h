#pragma once
#include <map>
#include <string>
#include <vector>

// The real program, started in a home folder of its own under the test's display, as a user would see it.
class RunningProgram {
public:
    // `carpeta`: where the program file lies; "": where the build left it. The others are for the
    // environment.
    explicit RunningProgram(std::vector<std::string> argumentos = {}, const std::string& carpeta = "",
                      const std::map<std::string, std::string>& entorno = {});
    ~RunningProgram();  // ends what is still running
    RunningProgram(const RunningProgram&) = delete;
    RunningProgram& operator=(const RunningProgram&) = delete;

    static constexpr const char* titulo = "VarnoGPSPerdo";

    // The windows on the screen, the main one (0) and message boxes, by their size.
    struct Ventana {
        unsigned long id;
        int x, y, ancho, alto;
    };
    std::vector<Ventana> Ventanas() const;
    bool Espera_Ventanas(size_t n, int ms = 10000) const;      // until there are exactly so many
    static unsigned Pixel(int x, int y);                       // of the screen: 0xRRGGBB
    static std::vector<unsigned> Fila(int x, int y, int ancho);  // a row of them
    static size_t Colores(int x, int y, int ancho, int alto);  // how many different ones a part of it holds
    static void Teclas(const std::string& teclas);             // "ctrl+q", as xdotool names them
    static void Foto(const char* nombre);                      // NAME.png into the folder in PICTURES

    void Cierra() const;             // by the window manager
    int Espera_Fin(int ms = 10000);  // the exit code; -1: it still runs, or died by a signal
    bool Queda_Algo() const;         // a process that it started still runs

private:
    int pid_ = -1, grupo_ = -1;
};
