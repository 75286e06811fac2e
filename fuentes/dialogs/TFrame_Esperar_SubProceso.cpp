#include "dialogs/TFrame_Esperar_SubProceso.h"

#include <cstring>

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"

namespace {

// What jobs tell of their work, and the text for it. Their rooms write one language only.
constexpr auto kOwn = TIdiomaDefGPS::Fendrilo;
constexpr std::pair<const char*, LanguageText> kTold[] = {
    {"Converting ", kOwn(23001)},                                    // "Converting "
    {"Creating File..", kOwn(23002)},                                // "Creating the file..."
    {"Fixing DEM holes ", kOwn(23003)},                              // "Filling gaps of "
    {"Creating hypsometric colors...", kOwn(23004)},                 // "Colouring the heights..."
    {"OpenBits ", kOwn(23005)},                                      // "Opening "
    {"Decompresing files...", kOwn(23006)},                          // "Decompressing..."
    {"Descomprimiendo GZ", kOwn(23006)},                             // "Decompressing..."
    {"Reading DBF...", kOwn(23007)},                                 // "Reading the table..."
    {"Makings Rects...", kOwn(23008)},                               // "Ordering the shapes..."
    {"Making Level 0 (polygons) ", kOwn(23009)},                     // "Drawing the areas "
    {"Making SubLayer #", kOwn(23010)},                              // "Making the reduced image "
    {"Sorting by layers", kOwn(23011)},                              // "Sorting by layers"
    {"Reading types.dbf", kOwn(23012)},                              // "Reading the layers"
    {"Closing...", kOwn(23013)},                                     // "Closing..."
    {"Reading: ", kOwn(23014)},                                      // "Reading: "
    {"Calculating GAP distance", kOwn(23015)},                       // "Closing the polygon"
    {"Downloading files", kOwn(23016)},                              // "Downloading"
    {"Upgrade External Files", kOwn(23017)},                         // "Updating the sources"
    {"Archivo: ", kOwn(23018)},                                      // "File: "
    {"Creando RED0", kOwn(23019)},                                   // "Building the road network"
    {"Guarda la red en archivo temporal", kOwn(23020)},              // "Saving the road network"
    {"Guarda cabecera celdas", kOwn(23020)},                         // "Saving the road network"
    {"Guarda celdas", kOwn(23020)},                                  // "Saving the road network"
    {"Generando el indice de POI's", kOwn(23021)},                   // "Indexing the places"
    {"Guardando estadísticas", kOwn(23022)},                         // "Saving the report"
    {"Incorporando fronteras ", kOwn(23023)},                        // "Adding borders "
    {"Rendering ", kOwn(23024)},                                     // "Drawing "
    {"Saving ", kOwn(23025)},                                        // "Saving "
    {"Testeando #", kOwn(23039)},                                    // "Testing route "
    {"Conectando ferry huerfanos", kOwn(23040)},                     // "Connecting the ferries"
    {"Simplificando Grafo (carreteras bucle simple)", kOwn(23041)},  // "Simplifying the road network"
    {"Simplificando Grafo (uniendo nodos cercanos)", kOwn(23041)},   // "Simplifying the road network"
    {"Incorporando A0 (separando costa y frontera)", kOwn(23042)},   // "Adding the coasts"
    {"Fusionando c=", kOwn(23041)},                                  // "Simplifying the road network"
    {"Fusionando ", kOwn(23041)},                                    // "Simplifying the road network"
    {"Eliminando rotondas ", kOwn(23041)},                           // "Simplifying the road network"
    {"Eliminando bucles ", kOwn(23041)},                             // "Simplifying the road network"
    {"Simplificando ", kOwn(23041)},                                 // "Simplifying the road network"
    {"2.1 Fusionar las tablas FRC y TOW", kOwn(8)},                  // "Joining the source files"
    {"CarToCountry. Calc. puntos frontera NQ", kOwn(23023)},         // "Adding borders "
    {"Leyendo area nivel ", kOwn(15)},                               // "Reading the areas"
    {"Leyendo acronimos areas", kOwn(15)},                           // "Reading the areas"
    {"Parseando Rdms.dbf", kOwn(14)},                                // "Reading the turn restrictions"
    {"Parseando SignPost Info", kOwn(23007)},                        // "Reading the table..."
    {"Leyendo fichero ", kOwn(23014)},                               // "Reading: "
    {"Leyendo archivo ", kOwn(23014)},                               // "Reading: "
    {"Leyendo PI y relacionado con PIEA", kOwn(23007)},              // "Reading the table..."
    {"Lee PIEA", kOwn(23007)},                                       // "Reading the table..."
    {"Lee ZLEVELS.DBF", kOwn(23007)},                                // "Reading the table..."
    {"RED: Step1: Lee Archivo NW => vec2", kOwn(23007)},             // "Reading the table..."
    {"RED: Step1: Lee Archivo JC", kOwn(23007)},                     // "Reading the table..."
    {"Step 5.752 : Abre tabla RD para TMC", kOwn(23007)},            // "Reading the table..."
    {"Step 5.7 : Abre tabla SR Speed Restrictions", kOwn(23007)},    // "Reading the table..."
    {"Step 5.8 : Abre tabla ", kOwn(23014)},                         // "Reading: "
    {"Step 7.5: Abre tabla SG Signpost", kOwn(23007)},               // "Reading the table..."
    {"Step 7.5: Abre tabla LN Carriles", kOwn(23007)},               // "Reading the table..."
    {"Step8: Rellena Índice de Geocodes", kOwn(23048)},              // "Indexing the addresses"
};

DString InTheUsersWords(DString told) {
    constexpr const char *kTestingRoute = "Testeando #", *kItsCounters = " ok:";  // those are for the log
    if (const int counters = told.strstr(kItsCounters); counters >= 0 && told.strstr(kTestingRoute) >= 0)
        told = told.SubString(0, counters);
    for (const auto& [known, text] : kTold)
        if (const int place = told.strstr(known); place >= 0)
            told = told.SubString(0, place)
                   << text.c_str() << told.SubString(place + int(std::strlen(known)));
    // A route that is being looked for.
    constexpr std::string_view kAhead = "Km ";
    if (told == "...." || told == ">>>") return kOwn(23072).c_str();  // "Looking for the way..."
    if (Disdigit(told[0]) && told.View().ends_with(kAhead))
        return DString().Dsprintf(kOwn(23071).c_str(), told.atoi());  // "%d km to the destination"
    // The steps of making a road network have names for the log, and no end of them.
    constexpr std::string_view kStep = "Step ";
    const int step = told.View().starts_with(kStep) ? told.SubString(int(kStep.size())).atoi() : 0;
    return step ? DString().Dsprintf(kOwn(23070).c_str(), step) : told;  // "Step %d"
}

}  // namespace

void SetFittedText(TLabel& label, const DString& text) {
    const int width = label.GetSize().x;
    label.Caption = text;
    label.Wrap(width);
    label.SetSize(width, label.GetBestSize().y);
}

TFrame_Esperar_SubProceso::TFrame_Esperar_SubProceso(TControl* parent) : TFrame(parent) { Create_wx(parent); }

void TFrame_Esperar_SubProceso::DeclareControls() {
    ProgressBarProceso = GetVCL_control<TProgressBar>("ProgressBarProceso");
    LabelTiempoFalta = GetVCL_control<TLabel>("LabelTiempoFalta");
    LabelDescripcion2 = GetVCL_control<TLabel>("LabelDescripcion2");
    Panel_Subproceso = GetVCL_control<TPanel>("Panel_Subproceso");
    PanelBarraTemps = GetVCL_control<TPanel>("PanelBarraTemps");
    LabelTiempoFalta->Caption = "";
}

void TFrame_Esperar_SubProceso::SetMonitor(TMonitorProc* m) {
    if (!m) return;
    if (const DString text = m->Texto_Proceso(false); text != text_) {
        text_ = text;
        SetFittedText(*LabelDescripcion2, InTheUsersWords(text));
    }
    // Of a single step, which is another part's work, that part tells how far it is.
    const bool isPassedOn = m->Numero == 1 && m->Child;
    if (isPassedOn == PanelBarraTemps->Visible) PanelBarraTemps->Visible = !isPassedOn;
    const bool hasSteps = m->Numero > 0;
    if (hasSteps != ProgressBarProceso->Visible) ProgressBarProceso->Visible = hasSteps;
    if (hasSteps) {
        ProgressBarProceso->Max = 10000;
        ProgressBarProceso->Position = static_cast<int>(m->Porcentaje() * 10000 / 100);
    }
    Actu_Prevision_Tiempo(m);
    constexpr int kBesideText = 8, kAboveBar = 12, kNothing = 1;
    const int height = (text_.strlen() ? LabelDescripcion2->Height + kBesideText : kNothing) +
                       (isPassedOn ? 0 : PanelBarraTemps->Height + kAboveBar);
    if (Height != height) Height = height;
}

// The time left shows after the first minute, and changes every 20 seconds at most.
void TFrame_Esperar_SubProceso::Actu_Prevision_Tiempo(TMonitorProc* m) {
    TTempsUTC now;
    now.Set_Ahora();
    if (m->Began.Es_NULL()) m->Began = now;
    const double seconds = now.Segs1970() - m->Began.Segs1970() + 1;
    const int position = m->Position;
    if (seconds <= 60 || position <= 0 || now.Segs1970() - shownTime_.Segs1970() <= 20) return;
    const double missing = (m->Numero - position) / (position / seconds);
    DString text;
    TDifTemps(std::max(missing, 0.)).A_str_Hora(text, true, true, true, false);
    LabelTiempoFalta->Caption = text;
    shownTime_ = now;
}
