/*
 * Shows the shared files of a friend, or of the user, as a folder in the data tree. Opening it
 * fetches the list from the service when the friend's count differs from that of the last list,
 * and the base class then shows the entries. Files can be dropped in or withdrawn just in the
 * user's own folder.
 */
#include "online/friends/TManagerFilesFriend.h"

#include "base/Meanwhile.h"
#include "commands/Commands.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/Warning_VarnoGPS.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "net/http/HttpTransfer.h"
#include "online/friends/FriendFields.h"
#include "online/friends/TFriends.h"
#include "online/friends/TProtocolo_cPosServer.h"

TManagerFilesFriend::TManagerFilesFriend(TFriend& owner)
    : TManagerFilesMain(&owner, OBJ_None), friend_(owner) {
    nom_mostrado = PtrIdiomaDef->Menu[950];  // "Shared files"
    opciones_carga = "/OpenView /passive";
    sin_borrar = true;
}

bool TManagerFilesFriend::IsOwn() const { return friend_.kind == TFriend::KIND_Myself; }

void TManagerFilesFriend::Obten_Campos_Props(TCampos& fields) {
    AddFriendFields(fields, {FF_SharedFileCount});
}

bool TManagerFilesFriend::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    if (FriendFieldOf(field) != FF_SharedFileCount) return false;
    value.valor = friend_.sharedFiles;
    value.texto = "";
    value.texto << friend_.sharedFiles;
    return true;
}

int TManagerFilesFriend::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    constexpr int kWarningNoList = 53003;
    // While the request runs, asking_ is set, so a call that comes in meanwhile doesn't start a
    // second one. As listed_ begins at 0, a friend who shares nothing causes no request.
    if (listed_ != friend_.sharedFiles && !asking_ && !failed_) {
        TItemXML files;
        DString error;
        {
            const Meanwhile noOther(asking_, true);
            failed_ = !TProtocolo_cPosServer::Get().wGetSharedFilesList(friend_.id, files, error);
        }
        if (failed_) {
            Warning_VarnoGPS(kWarningNoList, error, 1);
        } else {
            listed_ = friend_.sharedFiles;
            // Goes backwards, so that removing an entry doesn't shift those still to be looked at.
            for (int i = files.Numero() - 1; i >= 0; i--)  // a friend can't name a file of this computer
                if (!IsWebAddress(files[i]["url"])) files.Elimina(i);
            ReadXM_friends(files);
        }
    }
    return failed_ ? 0 : TManagerFilesMain::ObtenHijos_Adv(children, p);
}

// The conditions are tested from left to right, so ShareFile is reached just for a file that is
// dropped, not copied, onto the user's own folder. A refusal before that leaves the error
// untouched.
bool TManagerFilesFriend::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    return IsOwn() && !p.copia && child.IsFile() && friend_.GetFriends()->ShareFile(child.nombre, error);
}

bool TManagerFilesFriend::SetMenuPopup2(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int,
                                        TManagerFiles& node) {
    constexpr unsigned kOfPage = 0x40;
    // The folder itself gets no entries from here, just the nodes below it.
    if (!(flags & CME_Tree) || &node == this) return false;
    menu.Anyade_Comanda(CMD_ShowFile, true);
    if (IsOwn() && !(flags & kOfPage)) menu.Anyade_Comanda(CMD_StopSharingWithFriends);
    return true;
}
