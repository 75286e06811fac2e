/*
 * Reads the program's arguments: switches, the request for help, and what to open.
 * Ejecuta_CmdLineP keeps the pointers it is given without copying the texts, and GetFiles_CmdLine
 * reads them later, so it must run second and the arguments must live on; before that it finds
 * none. WritesHelp depends on neither.
 */
#include "settings/CommandLine.h"

#include <algorithm>
#include <cstdio>
#include <span>

#include "base/TRegistroUsuario.h"
#include "files/folders/TFitxUtils.h"
#include "net/http/HttpTransfer.h"

static constexpr std::string_view kPrototypeSwitch = "/proto";
static int numArguments;
static char** arguments;

bool Ejecuta_CmdLineP(int argc, char** argv) {
    numArguments = argc;
    arguments = argv;
    for (int i = 1; i < argc; ++i)
        if (argv[i] == kPrototypeSwitch) Registro.SetPrototypeMode(true);
    return false;
}

bool WritesHelp(int argc, char** argv) {
    // Skips the program's name, so argc must be at least 1.
    const std::span given(argv + 1, argv + argc);
    if (std::ranges::none_of(given, [](std::string_view a) { return a == "--help" || a == "-h"; }))
        return false;
    std::puts(
        "Usage: VarnoGPSPerdo [FILE or web address]...\n"
        "Shows maps, tracks, routes, waypoints and workspaces, and runs scripts (.vgs).\n"
        "\n"
        "  -h, --help   write this, and end\n"
        "  /proto       with the tools for those who make maps");
    return true;
}

bool GetFiles_CmdLine(VectorS<TStringNomFitx>& files) {
    for (int i = 1; i < numArguments; ++i) {
        if (arguments[i] == kPrototypeSwitch) continue;
        // Takes absolute paths and web addresses; a relative "map.vgs" is passed over.
        if (arguments[i][0] != '/' && !IsWebAddress(arguments[i])) continue;
        DString name(arguments[i], -1, 1);  // a terminal may still use an 8-bit page
        name.ChangeCodepage(0);
        // Looks for the file under the bytes as given, and uses the converted name only if there
        // is none.
        const bool exists = TFitxUtils::Verifica_Existencia_Archivo(arguments[i]);
        files.Anyade(exists ? TStringNomFitx(arguments[i]) : TStringNomFitx(name));
    }
    return files.Numero() > 0;
}
