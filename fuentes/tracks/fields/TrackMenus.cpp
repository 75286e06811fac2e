// The context menu of a track, and which of its commands can be chosen.
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/CJSON.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "tracks/fields/TrackProviderFiles.h"

namespace {

using Menu = TVectorComandas;

// Appends the commands in the order given, or leaves the menu untouched when wanted is false, so a
// menu can be written as a flat list of groups with their conditions. The caller works out the
// condition before the call, so it must be valid to evaluate even for tracks that won't get the
// commands.
void Add(Menu& menu, std::initializer_list<TComandasVarnoGPS> commands, bool wanted = true) {
    if (!wanted) return;
    for (TComandasVarnoGPS command : commands) menu.Anyade_Comanda(command);
}

void AddNavigate(Menu& menu) {
    menu.Anyade_Comanda(CMD_NavigateThisRoute, false, PtrIdiomaDef->Menu[5708]);  // "Navigate this track"
}

// Either bit alone is enough to block saving. The File menu and Obten_Estado_Boton both ask here,
// so a change affects the menu entries and the button states together.
bool CanBeSaved(const TVolGPS& track) { return !track.bits.protegido && !track.bits.save_prohibido; }

void AddFileMenu(Menu& menu, const TVolGPS& track, bool in_tree) {
    const bool is_file = track.IsFile(), saveable = CanBeSaved(track);
    Menu file;
    // A track that isn't a file starts its menu with these entries instead of the close, browse
    // and delete commands below, which all require is_file.
    if (!is_file) track.Anyade_Submenu_SubItem_Conjunto(file);
    Add(file, {CMD_CloseTrack, CMD_ShowInFileBrowser}, is_file);
    // Deleting looks at save_prohibido alone, while saving and renaming also look at protegido. A
    // file with only protegido set therefore offers deletion but not Save, Save As or Rename.
    Add(file, {CMD_DeleteFromDisk}, is_file && !track.bits.save_prohibido);
    Add(file, {CMD_CloseAllOtherTracks}, is_file && in_tree);
    Add(file, {CMD_SaveTrack}, is_file && saveable);
    // Save As doesn't need a file behind the track. A growing track gets it only if IsLeftOpen
    // also holds.
    Add(file, {CMD_SaveTrackAs}, saveable && (!IsGrowing(track) || IsLeftOpen(track)));
    Add(file, {CMD_Rename}, saveable);
    menu.Anyade_Popup(PtrIdiomaDef->Menu[2], file, SUBMENU_File);  // "File"
}

// Those of the point, else of its section.
void AddAttachments(Menu& menu, TVolGPS& track, int point) {
    // This check must come first, because point is used as an index into track.puntos just below.
    if (!track.PuntoExiste(point)) return;
    TContenedor* files = track.puntos[point].GetContenedor();
    // Section data is read from the point where the section starts, whichever of its points was
    // asked for, and may be null.
    const TDatosTramoTrack* section = track.puntos[track.Punto_Inicio_Tramo(point)].DatosTramo();
    // The section is consulted only when the point has no container at all. A point whose
    // container exists but is empty ends at the next test, without falling back to the section.
    if (!files && section) files = section->Contenedor.get();
    if (!files || !files->fitxers.Numero()) return;

    const char* open = PtrIdiomaDef->DudazUZI[137];  // "Open "
    // A single attachment becomes a direct command: with only photo.jpg the entry reads "Open
    // photo.jpg". With two or more, "Open " becomes the title of a submenu that has one entry per
    // file. In both cases the file name travels as the command's parameter.
    if (files->fitxers.Numero() == 1) {
        const TStringNomFitx name = files->Busca(ATTACHMENT_Open);
        return menu.Anyade_Comanda(CMD_OpenElement, true, DString(open) << name.nom_fitx_ext(), name);
    }
    Menu each;
    for (const TFitxCont& file : files->fitxers)
        each.Anyade_Comanda(CMD_OpenElement, false, file.nombre.nom_fitx_ext(), file.nombre);
    menu.Anyade_Popup(open, each);
}

void AddToolsMenu(Menu& menu, bool in_tree) {
    const bool flying = Registro.EsVarnoGPS_Ulsen();
    Menu tools;
    // In the tree, AddFileMenu offers this command for files, so it is added here only outside the
    // tree and never appears twice.
    Add(tools, {CMD_CloseAllOtherTracks}, !in_tree);
    Add(tools, {CMD_AltitudesFromGround, CMD_ShiftTrack});
    Add(tools, {CMD_ImportBarogram, CMD_WaypointsAtThermals}, flying);
    Add(tools, {CMD_ImportHeartRates, CMD_SplitTrack, CMD_RemoveStopsAtStartAndEnd, CMD_ReducePoints,
                CMD_SetTimesBySpeed, CMD_RemoveOutliers});
    Add(tools, {CMD_ComputeWind}, flying);
    Add(tools, {CMD_ConvertIntoRoute});
    Add(tools, {CMD_ReverseTrack}, Registro.EsVarnoGPS_Perdo());
    Add(tools, {CMD_CutTracksHere, CMD_PrintTrack, CMD_TrackBeginsHere});
    Add(tools, {CMD_ComputeCentrifugalForce}, EsModoProto());
    Add(tools, {CMD_KeepWebMapAlong});
    menu.Anyade_Popup(PtrIdiomaDef->Menu[150], tools, SUBMENU_Tools);  // "Tools"
    Add(menu, {CMD_Separator});
}

void AddEditMenus(Menu& menu, const TVolGPS& track, EFlagsContextMenuElemGPS flags) {
    // Being at a point just means that CME_Tree is not set, so a menu opened with CME_List counts
    // as being at a point too.
    const bool writable = !track.EsSoloLectura(), at_point = !(flags & CME_Tree);
    Menu edit;
    Add(edit, {CMD_EditTrack}, writable && !IsGrowing(track));
    Add(edit, {CMD_EditPoint}, writable && at_point);
    Add(edit, {CMD_EditRoadbook, CMD_DeleteThisPoint});
    menu.Anyade_Popup(PtrIdiomaDef->Windows[23], edit, SUBMENU_Edit);  // "Edit"
    Add(menu, {CMD_Separator});
    // This call makes its own checks and may add nothing.
    track.AnyadeSubmenuTramos(menu, flags);
    // Only the selection submenu follows, so the early return drops just that. Anything appended
    // after this line would also be missing for read-only tracks and in the tree.
    if (!writable || !at_point) return;
    Menu selection;
    Add(selection, {CMD_SelectionBeginsHere, CMD_SelectionEndsHere, CMD_AnalyseSelection, CMD_DeleteSelection,
                    CMD_SaveSelectionAs, CMD_ClearSelection});
    menu.Anyade_Popup(PtrIdiomaDef->Menu[50], selection);  // "Selection"
}

void AddSendMenus(Menu& menu, TVolGPS& track) {
    TElementoGPS::Anyade_Command_Popup_SendTo(menu, &track, OBJ_None);
    // The provider function fills two menus, but only the second is wanted here. What lands in the
    // first, such as the cloud storage command, is dropped.
    Menu unused, share;
    TVolGPS::AddSendToTrackProvidersSubMenu(unused, share, false);
    if (share.Numero()) menu.Anyade_Popup(PtrIdiomaDef->Menu[855], share, CMD_ShareTrack);  // "Share"
    Add(menu, {CMD_Separator});
}

// The order of the calls is the order of the entries on screen. Of the parameters, point matters
// only to the attachments.
void AddFullMenu(Menu& menu, TVolGPS& track, EFlagsContextMenuElemGPS flags, int point) {
    const bool in_tree = flags & CME_Tree, in_list = flags & CME_List;
    Add(menu, {CMD_ZoomToThisPoint, CMD_Separator}, in_tree || in_list);
    AddFileMenu(menu, track, in_tree);
    Add(menu, {CMD_Separator});
    menu.Anyade_Comanda(CMD_PropertiesOfTrack, true);
    Add(menu, {CMD_ListOfPoints, CMD_Separator});
    AddAttachments(menu, track, point);
    Add(menu, {CMD_Separator});
    if (!track.EsSoloLectura()) AddToolsMenu(menu, in_tree);
    AddEditMenus(menu, track, flags);
    Add(menu, {CMD_GraphsOfTrack}, !in_list);
    Add(menu, {CMD_PlayTrack}, in_tree);
    Add(menu, {CMD_ColourByValue, CMD_PlayFromHere}, !in_tree);
    Add(menu, {CMD_TurnViewTowards}, !in_tree && !in_list && EsModoProto());
    Add(menu, {CMD_Separator});
    if (!track.bits.save_prohibido) AddSendMenus(menu, track);
    // Navigation is withheld from a track that is still growing. When EsVarnoGPS_Ulsen() holds, it
    // also needs EsModoProto().
    if (!IsGrowing(track) && (!Registro.EsVarnoGPS_Ulsen() || EsModoProto())) AddNavigate(menu);
}

// ---- The services that take tracks

DString ProviderIcon(const CJSON& provider) {
    // TrackProviderIcon only works out a path, so the file's existence is checked here. Without
    // the file, the menu entry gets an empty icon name.
    const TStringNomFitx icon = TrackProviderIcon(provider);
    return TFitxUtils::Verifica_Existencia_Archivo(icon) ? icon : TStringNomFitx();
}

// Providers lacking an Id or a Name are skipped, so the menu may have fewer entries than the list.
// Id "abc" with formats gpx and kml gives the parameter "/provider=abc /formats=gpx|kml|", with a
// bar after the last format as well.
void AddProvider(Menu& menu, const CJSON& provider) {
    const DString id = provider.GetObjectValueString("Id"), name = provider.GetObjectValueString("Name");
    if (!id.strlen() || !name.strlen()) return;
    DString parameter = DString("/provider=") << id << " /formats=";
    const CJSON* formats = provider.GetObjectItem("Formats");
    // The null test sits in the loop condition, so a provider without "Formats" is still added,
    // with nothing after "/formats=".
    for (int i = 0; formats && i < formats->GetArraySize(); i++)
        parameter << formats->GetArrayItem(i)->GetValueString() << "|";
    menu.Anyade_Comanda(CMD_ShareTrack, false, name, parameter, ProviderIcon(provider));
}

// The result comes out of the caller's document, which must stay alive as long as the list is in
// use. It is null if parsing fails or either of the two nested names is missing.
const CJSON* ReadProviders(CJSON& document) {
    DString text;
    TFicheroZKV file;
    if (file.Abre(TrackProvidersFile(), TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary))
        file.Lee_Todo_Str(text);
    const CJSON* outer = document.Parse(text) ? document.GetObjectItem("TrackProviders") : nullptr;
    return outer ? outer->GetObjectItem("Providers") : nullptr;
}

}  // namespace

TStringNomFitx TrackProvidersFile() {
    TStringNomFitx name = "ptp.dat";
    name.Set_Path_AppData();
    return name;
}

// Only the extension of "Image" is used; the rest of the name comes from the provider's Name and
// Id. Name "A/B", Id "7" and image "logo.png" give "rtpfiA_B7.png". Without an image the result is
// empty.
TStringNomFitx TrackProviderIcon(const CJSON& provider) {
    const TStringNomFitx image = provider.GetObjectValueString("Image");
    if (!image.strlen()) return {};
    DString name = DString("rtpfi") << provider.GetObjectValueString("Name")
                                    << provider.GetObjectValueString("Id");
    name << "." << image.extension();
    // Slashes in a Name or Id would otherwise be read as folder levels. They are replaced before
    // the folder is put in front, so the folder's own separators are kept.
    name.Sustituye('/', '_');
    name.Sustituye('\\', '_');
    TStringNomFitx path = "trackproviders";
    path.Set_Path_Temp();
    return path << PlainFileName(name.View());
}

// The flags are tested in order and the first match wins, so CME_OnlyElement2 overrides all the
// others. The full menu is built only when none of the special flags is set, and it alone uses
// point.
int TVolGPS::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int point) {
    if (flags & CME_OnlyElement2) {
        Add(menu, {CMD_PropertiesOfTrack});
    } else if (flags & (CME_OnlyElement | kMenuToNavigate)) {
        // With kMenuToNavigate alone, the properties come before the navigate command; with
        // CME_OnlyElement, navigating is the only entry.
        if (!(flags & CME_OnlyElement)) menu.Anyade_Comanda(CMD_PropertiesOfTrack, true);
        AddNavigate(menu);
    } else if (flags & kMenuOnlyProperties) {
        Add(menu, {CMD_PropertiesOfTrack});
    } else if (flags & kMenuOfPreview) {
        Add(menu, {CMD_ZoomToThisPoint, CMD_Properties, CMD_GraphsOfTrack});
    } else {
        AddFullMenu(menu, *this, flags, point);
    }
    return true;
}

void TVolGPS::AnyadeSubmenuTramos(TVectorComandas& menu, EFlagsContextMenuElemGPS flags) const {
    if (flags & CME_OnlyElement || Registro.EsVarnoGPS_Ulsen() || EsSoloLectura()) return;
    // "My own sections", "Distance"
    const std::pair<int, const char*> kinds[] = {{kUserSections, PtrIdiomaDef->Menu[590]},
                                                 {kDistanceLegs, PtrIdiomaDef->Menu[591]},
                                                 {kTimeLegs, PtrIdiomaDef->Menu[592]},     // "Time"
                                                 {kThermals, PtrIdiomaDef->Vuelos[186]}};  // "Thermals"
    Menu modes, sections;
    // One command serves all four kinds of section: the kind's number is passed as text in the
    // parameter, and only the visible name differs.
    for (const auto& [mode, name] : kinds)
        modes.Anyade_Comanda(CMD_SectionsOfTracks, false, name, DString() << mode);
    Add(sections, {CMD_ListOfSections});
    sections.Anyade_Popup(PtrIdiomaDef->Menu[1106], modes);  // "Divide all tracks by"
    Add(sections,
        {CMD_PropertiesOfSection, CMD_BeginSectionHere, CMD_DeleteSection, CMD_CopySection, CMD_SaveSectionAs,
         CMD_Separator},
        !(flags & CME_Tree));
    Add(sections, {CMD_RemoveSectionBorders, CMD_MergeNeighbouringSections, CMD_CloseTinyGaps,
                   CMD_SectionBeginsHere, CMD_SectionEndsHere});
    Add(sections, {CMD_SectionsOfStopsAndMovement}, EsModoProto());
    menu.Anyade_Popup(PtrIdiomaDef->Vuelos[216], sections);  // "Sections"
}

// With own false, the entries go straight into first and second. With own true, they are gathered
// in local menus and added to first as two popups, leaving second untouched. False is returned
// when there is no provider list, and then the short menu is written directly into first and
// second whatever own says.
bool TVolGPS::AddSendToTrackProvidersSubMenu(TVectorComandas& first, TVectorComandas& second, bool own) {
    CJSON document;
    const CJSON* providers = ReadProviders(document);
    if (!providers || !providers->GetArraySize()) {
        Add(first, {CMD_ShareTrack});
        AddSentToFriends(first, second);
        return false;
    }
    Menu own_send, own_share;
    // From here on, the code fills send and share without needing to know which menus they stand
    // for. The caller may pass the same menu twice, as SetMenuRaro does, and then everything ends
    // up in one list.
    Menu &send = own ? own_send : first, &share = own ? own_share : second;
    Add(send, {CMD_SendToCloudStorage});
    for (int i = 0; i < providers->GetArraySize(); i++) AddProvider(share, *providers->GetArrayItem(i));
    AddSentToFriends(send, share);
    if (own) {
        first.Anyade_Popup(PtrIdiomaDef->DudazUZI[96], send);  // "Send"
        first.Anyade_Popup(PtrIdiomaDef->Menu[855], share);    // "Share"
    }
    return true;
}

void TVolGPS::Anyade_Submenu_OrderBy(TVectorComandas& menu) {
    TCampos fields;
    // The unsorted choice goes in first, with its own text, so it heads the submenu.
    fields.Anyade(CAMPO_None, PtrIdiomaDef->Balizas[20317]);  // "Unsorted"
    AddFields(fields, {CAMPO_WaypointDistance, CAMPO_TrackFile, CAMPO_TrackStart, CAMPO_TrackDistance,
                       CAMPO_TrackTotalClimb, CAMPO_TrackDuration, CAMPO_TrackAverageSpeedInMovement});
    menu.Anyade_Submenu_Sort(fields);
}

bool TVolGPS::SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                          bool submenu) const {
    // Here strstr gives a position, negative when the text is absent, unlike the C function that
    // returns a pointer. Options without "+share" are left to the base class.
    if (options.strstr("+share") < 0) return TElementoGPS::SetMenuRaro(menu, title, options, submenu);
    Menu share(title, true);
    AddSendToTrackProvidersSubMenu(share, share, false);
    menu.Anyade(share, submenu);
    return true;
}

// Commands handled here get enabled and a state of 0, while aux and checked keep the caller's
// values. The conditions for saving and editing repeat those of the menu functions above, so
// change both together.
bool TVolGPS::Obten_Estado_Boton(int command, int& state, int& aux, bool& enabled, bool& checked) {
    switch (command) {
        case CMD_CloseTrack:
        case CMD_CloseAllOtherTracks:
            enabled = IsFile();
            break;
        case CMD_SaveTrack:
            enabled = IsFile() && CanBeSaved(*this);
            break;
        case CMD_SaveTrackAs:
            enabled = CanBeSaved(*this);
            break;
        case CMD_EditTrack:
            enabled = !EsSoloLectura() && !IsGrowing(*this);
            break;
        case CMD_AltitudesFromGround:
            enabled = !EsSoloLectura();
            break;
        default:
            // Returning here keeps the state set by the base class from being overwritten with 0
            // below.
            return TElementoGPS::Obten_Estado_Boton(command, state, aux, enabled, checked);
    }
    state = 0;
    return true;
}
