/*
 * Carries out the user's commands on friends and, in the other direction, brings in what the
 * friends service has sent. A command finds its friend from the clicked element, asks the user
 * where needed, calls the document's TFriends and then has the view shown anew or shows the error.
 * Texts, beeps, appointments and files all leave through Friends_SendMessage, which also selects
 * the new message in the view. ActuDlgMensajesFriends takes the replies, compares the version
 * counters of TFriends with those that it saw last, and from that decides what to sort, play,
 * select and redraw.
 */
#include "view/online/FriendsCommands.h"

#include <wx/app.h>

#include "dialogs/TForm_Esperar_URL.h"
#include "dialogs/TForm_InputDialog.h"
#include "dialogs/choosers/TForm_Seleccion_Objetos.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "frames/chat/TFrame_Chat.h"
#include "navigation/services/TThreadPitidos.h"
#include "net/http/HttpTransfer.h"
#include "online/friends/TFrMessage.h"
#include "online/friends/TFriendChat.h"
#include "online/friends/TFriends.h"
#include "online/friends/TManagerCita.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "online/social/TFacebookElem.h"
#include "view/Messages.h"
#include "view/attachments/Attachments.h"
#include "view/commands/FileCommands.h"
#include "view/commands/Web.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveParts.h"
#include "view/tools/ClickedPlace.h"
#include "waypoints/TBalizas.h"

namespace {

TFriends& Friends(TVisor_VarnoGPS& view) { return TFriends::Of(view.Datos()); }

// The element itself, or the friend that it belongs to.
TFriend* FriendOf(TElementoGPS* e) {
    while (e && e->Tipo() != OBJ_Friend) e = e->padre;
    // The climb ends at a friend or at null, and the cast keeps null as null. So a null element
    // and one that lies under no friend both give null, which callers take as "no friend here".
    return dynamic_cast<TFriend*>(e);
}

TFriend* FriendOf(const CommandCall& call) { return FriendOf(call.element); }

// Only the message that goes with a file passes true for mayBeEmpty, since Friends_SendMessage
// accepts an empty text when there is a file.
bool AskText(const DString& question, DString& text, bool mayBeEmpty = false) {
    return Execute_Dialog_Input(question, PtrIdiomaDef->ProgramName(), text, nullptr, false, false, false,
                                mayBeEmpty);
}

// Shows the friends anew after a change, or why there was none.
void Tell(TVisor_VarnoGPS& view, bool done, const DString& error) {
    // The error is read only when `done` is false, so callers hand over theirs unchecked.
    done ? view.Datos_Modificados(&Friends(view)) : view.ShowError(error);
}

// ---- Adding friends

DString Joined(const std::vector<const TNewFriend*>& people, DString TNewFriend::*text,
               const char* separator) {
    // The pointer to member chooses which text of each person is joined. The separator is asked
    // for before each text, so none follows the last one.
    DString joined;
    for (const TNewFriend* person : people) {
        joined.AddCommaSical(separator);
        // The operator ->* binds tighter than <<, so this appends the chosen member and needs no
        // brackets.
        joined << person->*text;
    }
    return joined;
}

// The people are joined twice: with ", " for the question that the user reads, with "," for the
// service. The social invitation takes no list of people and leaves `text` empty, so only the
// other way can end with a message.
void PreguntaEnviaInvitaciones(TVisor_VarnoGPS& view, int kind,
                               const std::vector<const TNewFriend*>& unknown) {
    // "%s doesn't use the friends service yet. Send an invitation by e-mail?", "... through the social
    // network?",
    // "%s doesn't use the friends service. Send...", "%s doesn't use the friends service. Make..."
    const char* question = PtrIdiomaDef->Menu[kind == LOGIN_Email ? 839 : kind == LOGIN_Social ? 1101 : 840];
    const DString people = Joined(unknown, &TNewFriend::telephone, ", ");
    if (!AskYesNo(WithName(question, people))) return;
    DString error, text;
    const bool sent = kind == LOGIN_Social ? view.Tool<TFacebookElem>().SendInvitation(error)
                                           : Friends(view).SendInvitation(
                                                 Joined(unknown, &TNewFriend::telephone, ","), error, text);
    if (!sent) return view.ShowError(error);
    if (text.strlen()) ShowMessage(text, MB_Information);
}

// Asks for one login, has it added and tells the outcome. The input is validated before the
// request, so a malformed one ends here with its own error.
void Click_Command_Friends_Add(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    DString text, error;
    // "Telephone number with + and the code of..."
    if (!AskText(PtrIdiomaDef->Menu[799], text) || !text.strlen()) return;
    if (!TProtocolo_cPosServer::ValidateLoginString(text, error)) return view.ShowError(error);

    VectorS<TNewFriend> wanted;
    // CreateNewFriends takes a list, here with a single entry, and leaves the outcome for each
    // person in that entry. That is why `person` is bound to wanted[0] and read only after the
    // call.
    wanted.Anyade(-1).telephone = text;
    const bool asked = Friends(view).CreateNewFriends(wanted, error);
    const TNewFriend& person = wanted[0];
    DString ignored;
    // The person's own result is looked at before `asked`, as it tells more than the general
    // error: an unknown person leads to an invitation, a refused or wrong one to the reason with
    // the login below it.
    if (person.errorNumber == TNewFriend::Unknown)
        PreguntaEnviaInvitaciones(view, cPos_ValidateSMSemail(person.telephone, ignored), {&person});
    else if (person.errorNumber == TNewFriend::Refused || person.errorNumber == TNewFriend::Wrong)
        view.ShowError(DString(person.error) << "\r\n" << person.telephone);
    else if (!asked)
        view.ShowError(error);
    // Done after failures, too: a refused person can be in the list all the same, and is looked up
    // there next.
    view.Datos_Modificados(&Friends(view));
    // Null if he wasn't refused or the list doesn't hold his id; then no properties are opened.
    TFriend* const refused =
        person.errorNumber == TNewFriend::Refused ? Friends(view).BuscaFriendMID(person.id) : nullptr;
    if (refused) view.Muestra_Propiedades(refused);
}

void Click_Command_Friends_Remove(CommandCall& call, TFriend& person) {
    // "Do you really want to remove %s from your friend list?"
    if (!AskCarefully(WithName(PtrIdiomaDef->Menu[40020], person.GetName()))) return;
    DString error;
    // The view lets go of the person before the list does. After Remove its references could lead
    // to an object that is gone. They are dropped even if Remove then fails.
    call.view.Cancela_Referencias_A(&person, true);
    Tell(call.view, Friends(call.view).Remove(person, error), error);
}

// ---- Messages

void SendText(TVisor_VarnoGPS& view, TFriend& receiver, const DString& question) {
    // A cancelled dialog sends nothing. An empty text would be dropped by Friends_SendMessage as
    // well, without an error.
    DString text;
    if (AskText(question, text)) Friends_SendMessage(view, receiver, text, MSG_Text);
}

void Click_Command_Friends_Send_SMS(CommandCall& call, TFriend& receiver) {
    // "Message to"
    SendText(call.view, receiver, DString(PtrIdiomaDef->Menu[40021]) << " " << receiver.GetName());
}

void SendToAll(TVisor_VarnoGPS& view) {
    // The list has a TFriend that stands for all of them, so this message takes the same path as
    // one to a single person.
    SendText(view, Friends(view).GetVFriendAll(), PtrIdiomaDef->Menu[800]);  // "Message to all friends"
}

void Click_Command_Friends_Send_Beep(CommandCall& call, TFriend& receiver) {
    // A beep has a text, too: without one and without a file Friends_SendMessage would send
    // nothing.
    Friends_SendMessage(call.view, receiver, PtrIdiomaDef->Menu[40025], MSG_Beep);  // "Beep!"
}

// The place that the user has chosen since the last appointment, as an address; without one that stays.
void ProposePlace(TVisor_VarnoGPS& view, TGeoCode& address) {
    // Taking the choice leaves an empty one behind, so each is proposed once. A second appointment
    // without a new choice finds no place here and leaves the address untouched.
    const ClickedPlace chosen = std::exchange(view.Tool<ClickedPlace>(), {});
    if (!chosen.place.Rellenado()) return;
    // Starts from an empty address, so that no field of the former one is mixed with the new
    // position.
    address = TGeoCode();
    address.kind = TGeoCode::MapPosition;
    address.position = chosen.place;
    address.city = chosen.waypoint;
    // The name of a chosen waypoint is shown as the city. A bare position has none, and gets its
    // coordinates as text instead.
    if (!address.city.strlen()) chosen.place.Coord_a_String(address.city);
}

// Prepares an appointment, lets the user complete it in its properties and sends it to each one
// invited.
void Click_Command_Friends_Send_Cita(CommandCall& call, TFriend& invited) {
    TManagerCita& appointment = TManagerCita::GetGlobalManagerCita();
    // The manager is one object for the whole program, so it is reset for this document and this
    // friend before the name and the place are put in.
    appointment.Reset(call.view.Datos(), &invited);
    NomComanda(CMD_SendAppointment, appointment.nombre);
    // The title of the command ends in dots in a menu, but not as the name of an appointment.
    appointment.nombre.Elimina_Frase("...");
    ProposePlace(call.view, appointment.place);
    if (!call.view.Muestra_Propiedades(&appointment, true)) return;
    // The list is read after the dialog, so what the user changed there counts. The text is
    // encoded for each receiver by himself, and the first failure ends the loop: with three
    // invited and an error at the second, the first has his message already and the third gets
    // none.
    for (TFriend* receiver : appointment.Invited()) {
        DString text;
        // "An appointment needs a place. ..."
        if (!appointment.CodificaTx(text, *receiver)) return call.view.ShowError(PtrIdiomaDef->Menu[40022]);
        if (!Friends_SendMessage(call.view, *receiver, text, MSG_Appointment)) return;
    }
}

void Click_Command_Friends_delete_all_Messages(CommandCall& call, TFriend& person) {
    // "Do you really want to delete all messages with %s?"
    if (!AskCarefully(WithName(PtrIdiomaDef->Menu[40023], person.GetName()))) return;
    DString error;
    Tell(call.view, Friends(call.view).DeleteMessages(person, error), error);
}

// ---- Files

void Click_Command_Popup_SendTo_Friend(CommandCall& call) {
    if (!call.element) return;
    // The element could vanish while the dialog is open. The reference is tested again after it,
    // before the element is used.
    const RefElemento sent(call.element);
    VectorP<TElementoGPS> people(10, 50, false);
    for (TFriend& person : Friends(call.view).Friends()) people.Anyade(&person);
    // "Send to a friend"
    const int chosen = TForm_Seleccion_Objetos().EjecutaObjs(people, PtrIdiomaDef->Menu[1013]);
    // A negative index means that nobody was chosen. The cast holds because the loop above put
    // nothing but TFriend objects into the list.
    if (chosen >= 0 && sent)
        Click_Command_Popup_SendTo_Friend_paso2(call.view, *sent, static_cast<TFriend&>(people[chosen]));
}

void Click_Command_Popup_Archivo_Share_withFriends(CommandCall& call) {
    TElementoGPS* const file = call.element ? call.element->GetPersistentElem() : nullptr;
    // ShareFile gets just the path, so the file on disk must first hold what the user sees.
    // Without a persistent element, or if saving doesn't succeed, nothing is shared.
    if (!file || !EnsureObjSaved(call.view, *file)) return;
    DString error;
    const bool shared = Friends(call.view).ShareFile(file->nombre, error);
    Tell(call.view, shared, error);
    // "Your friends can see %s now."
    if (shared) ShowMessage(WithName(PtrIdiomaDef->Menu[949], file->nombre.nom_fitx_ext()), MB_Information);
}

void Click_Command_Popup_Archivo_Stop_Share_withFriends(CommandCall& call) {
    if (!call.element) return;
    // A copy of the name, which stays valid whatever happens to the element while the question is
    // open. Nothing is saved first, as only the name is needed to stop.
    const TStringNomFitx file = call.element->nombre;
    if (!AskYesNo(WithName(PtrIdiomaDef->Menu[948], file.nom_fitx_ext()))) return;  // "Stop sharing %s ...?"
    DString error;
    Tell(call.view, Friends(call.view).StopShareFile(file, error), error);
}

// They don't go with a waypoint, and their paths name the user's folders.
void LeaveLocalFiles(TBaliza& waypoint) {
    // Changes the waypoint that it is given, so the caller passes a copy. A web address stays, one
    // that starts with "file:" is emptied.
    if (std::string_view(waypoint.GetURL()).starts_with("file:")) waypoint.SetURL("");
    if (!waypoint.Contenedor) return;
    VectorP<TFitxCont>& files = waypoint.Contenedor->fitxers;
    // Runs backwards because Elimina closes the gap: with files 0, 1 and 2, removing 1 moves the
    // last to place 1, and that one has been checked already. Forwards it would be skipped.
    for (int i = files.Numero(); i-- > 0;)
        if (!IsWebAddress(files[i].nombre.View())) files.Elimina(i);
}

// What comes from a friend is data: a copy of it is opened, and never run as a script or a job.
void OpenFriendFile(TVisor_VarnoGPS& view, const DString& address, const DString& name) {
    // The sender's name for the file is preferred, the address serves when there is none. Either
    // passes through PlainFileName before it becomes part of a path.
    TStringNomFitx file = GestorArchivosTemporales.Nuevo(
        TStringNomFitx(PlainFileName((name.strlen() ? name : address).View())));
    // "Downloading..."
    if (!TForm_Esperar_URL().Descarga_URL(address, file, PtrIdiomaDef->Menu[218])) return;
    KeepDownload(file);
    // The kind follows from the extension, so from the name that the sender gave. Photos go to the
    // photo viewer, all else is opened as a passive file.
    if (TipoExtension(file) != OBJ_Photo)
        return void(view.Abre_Archivo(file, nullptr, "/passive", OPEN_MakeVisible));
    DString error;
    Ejecuta_Visor_Fotos_Contenedor(view, nullptr, file, error);
    view.ShowError(error);
}

void Click_Command_Friends_Show_Icon(CommandCall& call, TFriend& person) {
    // The viewer shows files, so the picture is copied into an object that can save itself and
    // written to a temporary png. A friend without a picture ends the command quietly.
    const TDibIG* const face = person.GetDibCara(false);
    const TStringNomFitx file = GestorArchivosTemporales.Nuevo("png");
    TDibIGformat copy;
    DString error;
    if (!face) return;
    // The height of a DIB can be negative, which tells the order of its rows. The rectangle needs
    // the plain size.
    if (face->Copia_Trozo(copy, TRectIG(0, 0, face->Width(), std::abs(face->Height()))) &&
        copy.Guarda(file, error))
        Ejecuta_Visor_Fotos_Contenedor(call.view, nullptr, file, error);
    call.view.ShowError(error);
}

// ---- Rows

using OnFriend = void (*)(CommandCall&, TFriend&);

// Builds a row for a command on a friend. The state and the action both use FriendOf, so the
// command is enabled exactly where it finds somebody: on a friend or on anything below one. Being
// connected is not asked for here.
CommandRow FriendRow(TComandasVarnoGPS id, OnFriend run) {
    return {id, TABLE_AnyElement,
            [run](CommandCall& call) {
                if (TFriend* person = FriendOf(call)) run(call, *person);
            },
            [](const CommandCall& call) { return CommandState{FriendOf(call) != nullptr}; }};
}

CommandState WhileConnected(const CommandCall& call) { return {Friends(call.view).IsLoaded()}; }

// Tests that there is an element, not of what kind. The commands sort out by themselves those that
// can't be sent or shared.
CommandState WithElementWhileConnected(const CommandCall& call) {
    return {call.element && Friends(call.view).IsLoaded()};
}

}  // namespace

// The one way out for messages of each type. On success the new message is selected in the view
// and returned; on failure the error has been shown already, so callers just stop.
TFrMessage* Friends_SendMessage(TVisor_VarnoGPS& view, TFriend& receiver, const DString& text,
                                ETypeMsgFr type, const TStringNomFitx& file) {
    if (!text.strlen() && !file.strlen()) return nullptr;
    DString error;
    TFrMessage* const message = receiver.wSendMessage(text, type, file, error);
    if (!message) return view.ShowError(error), nullptr;
    // Only a chat that exists already is refreshed. Without the test, sending could begin a chat
    // that nobody has opened.
    if (receiver.chat) receiver.GetChat(error);  // one that is shown takes it in
    // The view hears of the change first, so that the new message can be found in it when it is
    // selected.
    view.Datos_Modificados(nullptr);
    view.SetObjetoSeleccionado(message, -1, true);
    return message;
}

// Finds the file to send, asks for a text and opens the chat once the message is on its way.
// Waypoints are tested first, as they need no file of their own; other elements must be files and
// be saved.
void Click_Command_Popup_SendTo_Friend_paso2(TVisor_VarnoGPS& view, TElementoGPS& sent, TFriend& receiver) {
    DString text, error;
    TStringNomFitx file = sent.nombre, temporary;
    if (auto* waypoint = dynamic_cast<TBaliza*>(&sent)) {
        TBalizas only;
        // Works on a copy, so the user's own waypoint keeps its local files. After release() the
        // list owns the copy.
        auto copy = std::make_unique<TBaliza>(*waypoint);
        LeaveLocalFiles(*copy);
        only.Anyade(*copy.release());
        // A waypoint named Peak asks for the name "wpt_Peak.wpt". `temporary` is set only here.
        file = temporary = GestorArchivosTemporales.Nuevo(
            TStringNomFitx(PlainFileName((DString("wpt_") << waypoint->nombre << ".wpt").View())));
        if (!only.GravateComo(file, error, nullptr)) return view.ShowError(error);
    } else if (!sent.IsFile()) {
        return view.ShowError(PtrIdiomaDef->Menu[5704]);  // "Only what has a file can be sent."
    } else if (!EnsureObjSaved(view, sent)) {
        return;
    }
    // "Message to go with it, to"
    if (AskText(DString(PtrIdiomaDef->Menu[1012]) << " " << receiver.GetName(), text, true) &&
        Friends_SendMessage(view, receiver, text, MSG_File, file))
        Click_Command_Friends_Chat(view, receiver);
    // Empty unless a waypoint was written above, so a file of the user's is never handed to Fin.
    if (temporary.strlen()) GestorArchivosTemporales.Fin(temporary);
}

void Click_Command_Friends_DownloadAtach(TVisor_VarnoGPS& view, TFrMessage& message) {
    DString address;
    bool attached = false;
    // Tells the address and whether it is an attachment or just a link in the text. A message with
    // neither does nothing.
    if (!message.GetAtached(address, attached)) return;
    // The user is asked about the name of the attachment. A link, or an attachment without a name,
    // is shown by its address.
    const DString shown = attached && message.attachment.name.strlen() ? message.attachment.name : address;
    if (!AskYesNo(WithName(PtrIdiomaDef->Menu[40024], shown))) return;  // "Do you want to open %s?"
    if (attached)
        OpenFriendFile(view, address, message.attachment.name);
    else
        OpenLink(view, address);
}

void Click_Command_Friends_Chat(TVisor_VarnoGPS& view, TFriend& with) {
    DString error;
    TFriendChat* const chat = with.GetChat(error);
    if (!chat) return view.ShowError(error);
    TCFrame_Chat::Open(view, with);
    // An empty chat stops at `count`, before an index of -1 is used. The last entry may also be a
    // TFrMessageLoading, which is not selected.
    if (const int count = chat->getNumMessages();
        count && !dynamic_cast<TFrMessageLoading*>(&chat->getMessage(count - 1)))
        view.SetObjetoSeleccionado(&chat->getMessage(count - 1), -1, true);
    // Opening the chat counts as reading it. The icon is updated after the reset, so that it
    // follows the new state.
    with.ResetPendingMessages();
    Friends(view).UpdateIconBadget();
}

// ---- News

// An open chat shows it.
static void TellFailure(TVisor_VarnoGPS& view, const TFrMessage& message) {
    TFriend* const receiver = Friends(view).BuscaFriendMID(message.receiver);
    // Quiet as well when the receiver is no longer in the list.
    if (!receiver || receiver->chat) return;
    // "This message to %s was not sent:"
    const DString text = WithName(PtrIdiomaDef->Menu[40026], receiver->GetName())
                         << "\r\n\r\n"
                         << message.Readable() << "\r\n\r\n"
                         << message.errorText;
    // Posted, so that the dialog doesn't hold up the loop that takes the failed messages. The text
    // is captured by value, because it must outlive this call.
    view.Post([&view, text] { view.ShowError(text); });
}

void ActuDlgMensajesFriends(TVisor_VarnoGPS& view) {
    // What the last beat saw. It is kept as a tool of the view, so each view compares for itself.
    struct Seen {
        int friends = 0, positions = 0, messages = 0;
        bool active = false;
    };
    // Comes first: the replies can change the friends, positions and messages whose versions are
    // read below.
    TProtocolo_cPosServer::Get().TakeReplies();
    TFriends& friends = Friends(view);
    Seen& seen = view.Tool<Seen>();
    const Seen now{friends.friendsVersion, friends.positionsVersion, friends.messagesVersion,
                   wxTheApp->IsActive()};
    // New positions alone only sort the list: if just that counter goes from 4 to 5, `refresh`
    // stays false.
    bool refresh = now.friends != seen.friends || now.messages != seen.messages;
    if (now.friends != seen.friends) friends.Purge();
    if (refresh || now.positions != seen.positions) friends.SortBy_Config();
    // the user is back, and sees the open chats
    if (now.active && !seen.active) friends.ResetPendingMessages();
    // Stores the values read above, not the current ones, so a counter that moves during this beat
    // is noticed in the next.
    seen = now;

    // Takes at most one message a beat. A returned friend is asked for only when there is none, so
    // the two sounds don't play together.
    if (TFrMessage* message = friends.TakeNewMessage()) {
        ThreadPitidos->Ejecuta_WAV("soundNewMessage.wav", WAV_Alarm);
        // Brings it into view. Without a chat the user may be in the middle of something else.
        if (const TFriend* sender = message->GetFriend(); sender && sender->chat && sender->chat->frame)
            view.SetObjetoSeleccionado(message, -1, true);
        // While the program is active the user is taken to see the message in an open chat, so it
        // doesn't stay pending there.
        if (now.active) friends.ResetPendingMessages();
        friends.UpdateIconBadget();
        refresh = true;
    } else if (friends.TakeReturnedFriend()) {
        ThreadPitidos->Ejecuta_WAV("soundNewFriendOn.wav", WAV_Alarm);
        refresh = true;
    }
    if (friends.TakeReadMessage()) ThreadPitidos->Ejecuta_WAV("soundMessageReaded.wav", WAV_Alarm);
    while (const TFrMessage* message = friends.TakeFailedMessage()) TellFailure(view, *message);
    // One redraw at the end serves all the changes of this beat.
    if (refresh) view.Datos_Modificados(&friends);
}

// He is a mobile only while the program receives live positions; else he is met where he was seen last.
static void Click_Command_Friends_NavigateToFriend(CommandCall& call, TFriend& person) {
    // A mobile is handed over as an element, and the command for mobiles does the rest. Otherwise
    // the goal is the stored position, under the friend's name.
    if (TElementoGPS* mobile = person.Mobile())
        return Click_Command_Popup_MovingMap_Goto_a_El(call.view, mobile);
    Moving_Map_Goto_Coords(call.view, person.position, person.GetName());
    GuidanceHasBegun(call.view);
}

CommandRows FriendsCommands() {
    return {
        {CMD_AddFriend, TABLE_Global, Click_Command_Friends_Add, WhileConnected},
        {CMD_MessageToAllFriends, TABLE_Global, [](CommandCall& call) { SendToAll(call.view); },
         WhileConnected},
        FriendRow(CMD_RemoveFriend, Click_Command_Friends_Remove),
        FriendRow(CMD_SendMessage, Click_Command_Friends_Send_SMS),
        FriendRow(CMD_SendBeep, Click_Command_Friends_Send_Beep),
        FriendRow(CMD_SendAppointment, Click_Command_Friends_Send_Cita),
        FriendRow(CMD_Chat,
                  [](CommandCall& call, TFriend& person) { Click_Command_Friends_Chat(call.view, person); }),
        FriendRow(CMD_DeleteAllMessages, Click_Command_Friends_delete_all_Messages),
        FriendRow(CMD_ShowFriendPicture, Click_Command_Friends_Show_Icon),
        FriendRow(CMD_NavigateToFriend, Click_Command_Friends_NavigateToFriend),
        {CMD_DownloadAttachment, TABLE_AnyElement,
         [](CommandCall& call) {
             // OnKind guards the menu; the cast guards the call itself, and also stops a null
             // element.
             if (auto* message = dynamic_cast<TFrMessage*>(call.element))
                 Click_Command_Friends_DownloadAtach(call.view, *message);
         },
         OnKind(OBJ_FriendMessage)},
        {CMD_SendToFriend, TABLE_AnyElement, Click_Command_Popup_SendTo_Friend, WithElementWhileConnected},
        {CMD_ShareWithFriends, TABLE_AnyElement, Click_Command_Popup_Archivo_Share_withFriends,
         WithElementWhileConnected},
        {CMD_StopSharingWithFriends, TABLE_AnyElement, Click_Command_Popup_Archivo_Stop_Share_withFriends,
         WithElementWhileConnected},
    };
}
