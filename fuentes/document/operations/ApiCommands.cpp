// What other programs ask of the document, and what it sends away.
#include "base/MessageBoxCodes.h"
#include "base/System.h"
#include "base/threads/MainThread.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"

namespace {

// Other programs send these numbers, so the values must stay as they are, gaps included.
enum ApiCommand {
    API_AddWaypoint = 12,
    API_DeleteWaypoint = 13,
    API_MoveWaypoint = 16,
    API_MessageBox = 18,
    API_Draw = 23
};

// Longitude and latitude in WGS 84 degrees, then the altitude.
TPuntoCoord PlaceAt(const VectorS<DString>& fields, int first) {
    constexpr int kWgs84 = 0, kInternal = -1;
    TPuntoCoord place;
    place.SetDegrees(fields[first].atof(), fields[first + 1].atof());
    place.Convierte_Datum(kWgs84, kInternal);
    place.alt = float(fields[first + 2].atof());
    return place;
}

// "name,description,longitude,latitude,altitude[,icon]"
bool AddWaypoint(TDatos_VarnoGPS& document, const VectorS<DString>& fields) {
    enum { Name, Description, Place, Icon = 5 };
    // Five fields are the least, as the place takes up fields 2 to 4; the icon is an optional
    // sixth. The count must be tested first, before `PlaceAt` reads them.
    if (fields.Numero() < Icon || !PlaceAt(fields, Place).Rellenado()) return false;
    auto waypoint = std::make_unique<TBaliza>(nullptr);
    waypoint->Coord = PlaceAt(fields, Place);
    waypoint->SetSubString(TBaliza::Name, fields[Name]);
    waypoint->SetSubString(TBaliza::Description, fields[Description]);
    if (fields.Existe(Icon)) waypoint->SetSubString(TBaliza::Symbol, fields[Icon]);
    // The file takes the waypoint over, hence the `release`.
    document.BalizasUserA()->Anyade(*waypoint.release(), -1, true);
    return true;
}

// "name,longitude,latitude,altitude"
bool MoveWaypoint(TDatos_VarnoGPS& document, const VectorS<DString>& fields) {
    // Exactly four fields, so a name with a comma in it makes five and is refused.
    if (fields.Numero() != 4 || !PlaceAt(fields, 1).Rellenado()) return false;
    TBalizas& file = *document.BalizasUserA();
    const int i = file.Busca(fields[0].c_str());
    if (i < 0) return false;
    file[i].Coord = PlaceAt(fields, 1);
    file[i].TeModifique();
    return true;
}

// Gets the argument unsplit, so here a name may contain commas.
bool DeleteWaypoint(TDatos_VarnoGPS& document, const char* name) {
    TBalizas& file = *document.BalizasUserA();
    return file.Elimina_SubObjeto(file.Busca(name));
}

// "anything|text|title|flags|argument"
void ShowMessage(TDatos_VarnoGPS& document, const DString& arguments) {
    // Split at bars and not at commas, so the text may contain commas. In "x|Saved|Title|0|0" the
    // first field is skipped and "Saved" is the text.
    const TPalabrasStr fields(arguments, "|", -1, true);
    document.MessageBoxGPS(fields[1], fields[2], std::atoi(fields[3]), std::atoi(fields[4]));
}

bool Draw(TDatos_VarnoGPS& document, DString& commands) {
    TMapa* map = document.Mapas().GetMapa_VarnoPortDrawing();
    // Needs a drawing map with editable vector data; without one the commands are dropped and
    // nothing is reported as modified.
    if (!map || !map->GetMapaVectorialEd()) return false;
    map->vectorMap->GetPolilineas()->Exec_VarnoPort_Draw(commands);
    map->vectorMap->Crea_Rects(nullptr);
    return true;
}

}  // namespace

void TDatos_VarnoGPS::ExecVarnoGPSAPI_datos(int command, DString& arguments) {
    VectorS<DString> fields;
    arguments.Separa_En_Palabras(",", fields, -1, true);
    if (command == API_MessageBox) ShowMessage(*this, arguments);
    // Each command is paired with its handler, and the document is told of a change only when that
    // handler succeeded. A message box changes nothing, and an unknown number does nothing.
    if ((command == API_AddWaypoint && AddWaypoint(*this, fields)) ||
        (command == API_DeleteWaypoint && DeleteWaypoint(*this, arguments)) ||
        (command == API_MoveWaypoint && MoveWaypoint(*this, fields)) ||
        (command == API_Draw && Draw(*this, arguments)))
        Modificado_Objetos(false, nullptr);
}

TBalizas* TDatos_VarnoGPS::BalizasUserA(bool) {
    DString message;
    TBalizas* file = Balizas().BalizasUserA(message);
    // A message left by the collection is shown before the file goes back to the caller.
    if (message.strlen()) MessageBoxGPS(message, PtrIdiomaDef->ProgramName(), MB_Ok);
    return file;
}

bool TDatos_VarnoGPS::Envia_Archivo_Email(const TStringNomFitx& file) {
    // `file` is captured by value at both levels, since the answer may come after this method has
    // returned. The message is passed on to the main thread, where it can be shown. The true below
    // therefore does not tell whether a mail program answered.
    Mac_SendMail(file, [file] {
        RunOnMainThread([file] {                       // "No mail program has answered. ..."
            DString text = PtrIdiomaDef->Menu[22608];  // "No mail program has answered. Choose one..."
            text.Sustituye("%s", file);
            ElemsIO.MessageBoxIO(text, PtrIdiomaDef->ProgramName(), MB_Warning);
        });
    });
    return true;
}
