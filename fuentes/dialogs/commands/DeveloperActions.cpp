// What the editor of menus offers only in the prototype mode.
#include "base/System.h"
#include "dialogs/FormFields.h"
#include "dialogs/TForm_InputDialog.h"
#include "dialogs/commands/TFrame_Opciones_Teclas.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/TFicheroZKV.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/PopupMenus.h"

namespace {

// Two elements to a level, so 36 of them allow 18 levels below the root.
constexpr int kDeepestElement = 36;  // an item and its menu for each level of submenus

// At depth 0 an element may have no children; at 1 it may have children but no grandchildren. The
// search stops there too, so a deeper file costs no more than 37 nested calls with the limit
// above.
bool NestsWithin(const TItemXML& element, int depth) {
    for (int i = 0; i < element.Numero(); i++)
        if (depth == 0 || !NestsWithin(element[i], depth - 1)) return false;
    return true;
}

// Else the user is told.
bool IsMenu(bool read, const TItemXML& root, const DString& error) {
    // The root is looked at only if reading succeeded.
    if (read && root.Nombre == "Menu" && NestsWithin(root, kDeepestElement)) return true;
    forms::ShowError(DString(PtrIdiomaDef->Menu[21531]) << "\n" << error);  // "This is no menu ..."
    return false;
}

// The extension of the set's file stays in the name, so keys.abc would become keys.abc.xml. Export
// and import both take the name from here and so meet at the same file.
TStringNomFitx ExchangeFile(const TVectorComandas& set) {
    TStringNomFitx file(DString(set.file.nom_fitx_ext()) << ".xml");
    file.Set_Path_AppData();
    return file;
}

void ShowWriteError(const DString& error) {
    forms::ShowError(forms::Filled(PtrIdiomaDef->Menu[21537], error));  // "The file can't be written: %s"
}

bool SaveAsDefault(TVectorComandas& set) {
    DString error;
    // The user has already been told when this answers false, so callers needn't report it.
    return set.SaveAsDefault(&error) || (ShowWriteError(error), false);
}

bool AskText(const char* question, DString& text) {
    return Execute_Dialog_Input(question, PtrIdiomaDef->ProgramName(), text, nullptr, false, false, false,
                                true);
}

}  // namespace

void TFrame_Opciones_Teclas::BotProtoClick(TvclObject*) {
    const wxPoint corner = GetVCL_control<TButton>("BotProto")->GetScreenRect().GetBottomLeft();
    BuscaPopupMenu("PopupMenuProto")->Popup(corner.x, corner.y);
}

// ---- One item

void TFrame_Opciones_Teclas::MenuDefaultClick(TvclObject*) {
    TItemComanda* const item = GetSelectedItem();
    if (!item) return;
    item->defecto = !item->defecto;
    SetModificado();
}

// The pointer to a member lets one method edit different numbers of the item. The present number
// is offered as the text to edit, and cancelling leaves it alone.
void TFrame_Opciones_Teclas::AskNumber(const char* question, int TItemComanda::*member) {
    TItemComanda* const item = GetSelectedItem();
    DString text;
    // The item is tested first, because the text is made from it.
    if (!item || !AskText(question, text << item->*member)) return;
    item->*member = text.atoi();
    Changed(item);
}

void TFrame_Opciones_Teclas::MenuSetNovedadVersionClick(TvclObject*) {
    AskNumber(PtrIdiomaDef->Menu[21533], &TItemComanda::version);  // "Version for the item"
}

void TFrame_Opciones_Teclas::MenuCambiarIdClick(TvclObject*) {
    AskNumber(PtrIdiomaDef->Menu[21535], &TItemComanda::id);  // "Number of the command"
}

// The dialog works on the item's own text here, not on a copy as in AskNumber.
void TFrame_Opciones_Teclas::MenuParamsClick(TvclObject*) {
    // "Parameter of the command"
    if (TItemComanda* item = GetSelectedItem(); item && AskText(PtrIdiomaDef->Menu[21534], item->param))
        Changed(item);
}

void TFrame_Opciones_Teclas::MenuIconoClick(TvclObject*) {
    TItemComanda* const item = GetSelectedItem();
    if (!item) return;
    // The dialog starts from the present icon, which stays if the user cancels.
    TStringNomFitx file(item->icono);
    if (!Get_Nombre_Archivo(TA_Fotos, file, GNA_Abrir, PtrIdiomaDef->Menu[21524])) return;  // "Icon..."
    item->icono = file.c_str();
    Changed(item);
}

void TFrame_Opciones_Teclas::MenuCopiarClick(TvclObject*) {
    if (!GetSelectedItem()) return;
    // The item is wrapped in an element named "Menu", because IsMenu demands that name when it is
    // pasted.
    TItemXML element("Menu");
    GetSelectedItem()->Guarda_XML(element);
    // If the text can't be made, the clipboard keeps what it had.
    if (DString text, error; TGestorXML().Guarda_aStr(text, element, error)) Clipboard_SetTextBuf(text);
}

void TFrame_Opciones_Teclas::MenuPegarClick(TvclObject*) {
    DString text, error;
    Clipboard_GetTextBuf(text);
    TItemXML element;
    // An empty clipboard is passed over in silence; other text that is no menu is reported. IsMenu
    // takes element and error by reference, so it sees what reading has put into them.
    if (!text.strlen() || !IsMenu(TGestorXML().Lee_Str(text, element, error), element, error)) return;
    auto item = std::make_unique<TItemComanda>();
    item->Lee_XML(element, error);
    // The new item is added to the set itself, not below the selected item, and release() gives it
    // up to the set.
    set_->Anyade(item.release());
    Changed(nullptr);
}

// ---- The whole set

void TFrame_Opciones_Teclas::MenuExportXMLClick(TvclObject*) {
    TFicheroZKV file;
    DString error;
    // Each step runs only if the one before succeeded. Closing is one of them, since it can report
    // an error of its own.
    if (!file.Abre(ExchangeFile(*set_), TFicheroZKV::MF_Write | TFicheroZKV::MF_Text, &error) ||
        !set_->Guarda_Vector_XML(file) || !file.CierraEx(true, &error))
        ShowWriteError(error);
}

void TFrame_Opciones_Teclas::MenuImportXMLClick(TvclObject*) {
    const TStringNomFitx file = ExchangeFile(*set_);
    TItemXML root;
    DString error;
    // The file is read here just to check it, before the set is touched; Lee_Vector_XML then reads
    // it again into the set.
    if (!IsMenu(TGestorXML().Lee(file, root, error), root, error)) return;
    set_->Lee_Vector_XML(file, error) ? Changed(nullptr) : forms::ShowError(error);
}

void TFrame_Opciones_Teclas::BotSetThisAsDefaultClick(TvclObject*) { SaveAsDefault(*set_); }

void TFrame_Opciones_Teclas::MenuSetDefaultOnlyThisClick(TvclObject*) {
    DString error;
    // A set that has just been loaded from its default has no changes of its own to save.
    if (set_->LoadDefault(error)) set_->modificado = false;
    changed_ = true;
    Actu_Lista_Botones(nullptr);
    // The message goes by its text and not by the result of LoadDefault, and comes after the list
    // has been refreshed.
    if (error.strlen()) forms::ShowError(error);
}

void TFrame_Opciones_Teclas::MenuConvert_vgd_xmlClick(TvclObject*) {
    BotLoadDefaultClick(this);
    // The first set that can't be saved ends the loop, after its error has been shown; those saved
    // before it stay saved.
    for (const int kind :
         {TC_Buttons, TC_Buttons2D, TC_Keys, TC_MovingMap, TC_MainMenu, TC_LeftPanel, TC_EditPolylines})
        if (!SaveAsDefault(*GetVectorComandas_porTipo(kind))) return;
}
