// The properties of friends and of their service.
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "files/translations/TIdiomaDef.h"
#include "net/http/HttpTransfer.h"
#include "online/friends/FriendFields.h"
#include "online/friends/TFrMessage.h"
#include "online/friends/TFriends.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "settings/TConfig.h"

namespace {

constexpr int kShortestPeriod = 2, kLongestPeriod = 60;

// The texts of the section "Menu" for the modes, from SHARE_Asked on.
// "Wants to see it", "Asked for"
constexpr auto TEXT_MyModes = TIdiomaDefGPS::Menu(809), TEXT_HisModes = TIdiomaDefGPS::Menu(814);

double Since(double time) {
    TTemps64_UTC now;
    now.Set_Ahora();
    return now - time;
}

bool Answer(TValCampo& value, const DString& text) {
    value.texto = text;
    return true;
}

bool AnswerNumber(TValCampo& value, double number) {
    value.valor = number;
    value.texto = "";
    value.texto << int(number);
    return true;
}

bool AnswerSpan(TValCampo& value, double seconds) {
    value.valor = seconds;
    value.texto = "";
    TDifTemps(seconds).A_str_Simple(value.texto);
    return true;
}

}  // namespace

// ---- A friend

int TFriend::GetMaskNotifyCampo(TEnumCampo field) { return NoticeBit(FriendFieldOf(field)); }
void TFriend::Anyade_Campos_Notifs(TCampos& fields) { AddFriendFields(fields, {FF_Notices}); }

void TFriend::Obten_Campos_Props(TCampos& fields) {
    fields.Anyade(CAMPO_ShownName);
    AddFriendFields(fields,
                    {FF_Description, FF_Icon, FF_Phone, FF_MyPosition, FF_HisPosition, FF_SocialName});
    if (EsModoProto()) AddFriendFields(fields, {FF_SincePosition, FF_SinceConnection, FF_Id});
    Anyade_Campos_Notifs(fields);
}

bool TFriend::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    value.valor = 0;
    value.texto = "";
    const auto mode = [&](EFriendMode which) {
        value.valor = which;
        return GetValorStringCampo(field, value), true;
    };
    switch (int(field)) {
        case CAMPO_EmptyCell:
            return AnswerNumber(value, GetValorSortDefault());
        case CAMPO_ShownName:
            return Answer(value, GetName());
        case CAMPO_FleetTimeSinceLastPosition:
            return AnswerSpan(value, Since(positionTime));
        case CAMPO_WaypointDistance:
            value.valor = GetDistance();
            return Prepara_String_Campo(field, value, p), true;
    }
    const FriendField known = FriendFieldOf(field);
    if (NoticeBit(known)) return AnswerNumber(value, NoticeValue(notices, known));
    switch (known) {
        case FF_Name:
            return Answer(value, nombre);
        case FF_SocialName:
            return Answer(value, socialName);
        case FF_Description:
            return Answer(value, description);
        case FF_Phone:
            return Answer(value, telephone);
        case FF_Icon: {
            int cell = 0;
            TStringNomFitx file;
            value.dib = GetIcon(cell, file);
            return Answer(value, icon);
        }
        case FF_MyPosition:
            return mode(myMode);
        case FF_HisPosition:
            return mode(hisMode);
        case FF_MyPositionEnd:
            if (myModeEnd >= 1) TTempsLocal(TTemps64_UTC(myModeEnd)).A_str_dd_mm_aaaa_hora(value.texto);
            return true;
        case FF_SincePosition:
            return AnswerSpan(value, Since(positionTime));
        case FF_SinceConnection:
            return AnswerSpan(value, Since(connectionTime));
        case FF_Id:
            return AnswerNumber(value, id);
        default:
            return false;
    }
}

bool TFriend::Get_Lista_Campo(IDCcoord*, TEnumCampo field, VectorP<TValCampo>& choices) {
    const FriendField known = FriendFieldOf(field);
    if (known != FF_MyPosition && known != FF_HisPosition) return false;
    const bool mine = known == FF_MyPosition;
    const int first = (mine ? myMode : hisMode) == SHARE_Asked ? SHARE_Asked : SHARE_Refused;
    for (int mode = first; mode <= SHARE_On; mode++)
        choices.Anyade(
            new TValCampo(mode, (mine ? TEXT_MyModes : TEXT_HisModes).Next(mode - SHARE_Asked), nullptr));
    return true;
}

bool TFriend::Campo_Global_Editable(TEnumCampo field) const {
    const FriendField known = FriendFieldOf(field);
    return known == FF_MyPosition || IsNoticeEditable(notices, known);
}

bool TFriend::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    const FriendField known = FriendFieldOf(field);
    const auto change = [&](auto& member, auto wanted) {
        if (member == wanted) return true;
        const auto former = std::exchange(member, wanted);
        if (CommitToServer(error)) return true;
        member = former;
        TeGuarde();
        return false;
    };
    if (known == FF_MyPosition) return change(myMode, EFriendMode(value.AsInteger()));
    return NoticeBit(known) && change(notices, WithNotice(notices, known, value.valor > 0));
}

int TFriend::GetComandaCampo(TEnumCampo field, DString&) {
    return FriendFieldOf(field) == FF_Icon && kind == KIND_Friend ? CMD_ShowFriendPicture : -1;
}

// ---- The user's own entry

void TFriendMyself::Nom__Elemento(DString& name) {
    const TFriends& friends = *GetFriends();
    if (friends.own.name.strlen()) name = friends.own.name;
    // "Me"
    else
        name = DString(PtrIdiomaDef->Menu[785]) << " " << Config->GPRS.GPRS_Sending_Email.d_str();
}

bool TFriendMyself::Retorna_Descripcion_Listas(DString& text) {
    text = GetFriends()->own.description;
    return true;
}

TDibIG* TFriendMyself::GetIcon(int& index, TStringNomFitx& file) {
    if (!(icon == GetFriends()->own.icon)) {
        ResetDib();
        icon = GetFriends()->own.icon;
    }
    return TFriend::GetIcon(index, file);
}

void TFriendMyself::Obten_Campos_Props(TCampos& fields) { GetFriends()->Obten_Campos_Props(fields); }

bool TFriendMyself::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    if (field != CAMPO_ShownName) return GetFriends()->Retorna_Val_Campo_Global2(field, value, p);
    return Answer(value, GetName());
}

bool TFriendMyself::Campo_Global_Editable(TEnumCampo field) const {
    return GetFriends()->Campo_Global_Editable(field);
}

bool TFriendMyself::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    return GetFriends()->Modifica_Campo_Global2(field, value, error);
}

bool TFriendMyself::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) {
    return GetFriends()->Get_Lista_Campo(dc, field, choices);
}

// ---- The service

void TFriends::Obten_Campos_Props(TCampos& fields) {
    AddFriendFields(fields, {FF_Phone, FF_Name, FF_Description, FF_Icon, FF_Period, FF_AtStart, FF_SocialName,
                             FF_Notices});
    if (EsModoProto()) AddFriendFields(fields, {FF_Host, FF_Id, FF_PushToken, FF_CountryCode, FF_IconSize});
}

bool TFriends::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    value.valor = 0;
    value.texto = "";
    const FriendField known = FriendFieldOf(field);
    const auto& settings = Config->GPRS;
    if (NoticeBit(known)) return AnswerNumber(value, NoticeValue(own.notices, known));
    switch (known) {
        case FF_Phone:
            return Answer(value, settings.GPRS_Sending_Email.d_str());
        case FF_Name:
            return Answer(value, own.name);
        case FF_Description:
            return Answer(value, own.description);
        case FF_Icon: {
            int cell = 0;
            TStringNomFitx file;
            value.dib = myself.GetIcon(cell, file);
            return Answer(value, own.icon);
        }
        case FF_SocialName:
            return Answer(value, own.socialName);
        case FF_CountryCode:
            return Answer(value, own.internationalCode);
        case FF_Host:
            return Answer(value, settings.GPRS_Friends_Sending_Host__.d_str());
        case FF_PushToken:
            return Answer(value, settings.GPRS_iOS_pushToken.d_str());
        case FF_Period:
            return AnswerNumber(value, settings.GPRS_Sending_Timing);
        case FF_AtStart:
            return AnswerNumber(value, settings.GPRS_ActivateFriends_at_Start);
        case FF_Configured:
            return AnswerNumber(value, settings.GPRS_Sending_Config_Ok);
        case FF_Id:
            return AnswerNumber(value, own.id);
        case FF_IconSize:
            return AnswerNumber(value, iconSize);
        case FF_MessageCount:
            return AnswerNumber(value, double(messages_.size()));
        case FF_Status:
            return TProtocolo_cPosServer::Get().GetStrStatus(value.texto), true;
        default:
            return TElementoGPS::Retorna_Val_Campo_Global2(field, value, p);
    }
}

bool TFriends::Get_Lista_Campo(IDCcoord*, TEnumCampo field, VectorP<TValCampo>& choices) {
    return FriendFieldOf(field) == FF_Icon && CacheBMP->Get_Lista_Iconos_Wpts(choices, true, false) > 0;
}

bool TFriends::Campo_Global_Editable(TEnumCampo field) const {
    const FriendField known = FriendFieldOf(field);
    switch (known) {
        case FF_Host:
            return EsModoProto();
        case FF_Period:
        case FF_Icon:
        case FF_Name:
        case FF_Description:
        case FF_CountryCode:
        case FF_AtStart:
        case FF_IconSize:
            return true;
        default:
            return IsNoticeEditable(own.notices, known);
    }
}

bool TFriends::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    const FriendField known = FriendFieldOf(field);
    auto& settings = Config->GPRS;
    OwnData changed = own;
    if (NoticeBit(known)) {
        changed.notices = WithNotice(own.notices, known, value.valor > 0);
        return changed.notices == own.notices || CommitOwn(std::move(changed), error);
    }
    if (EsModoProto()) {
        if (known == FF_Phone) return settings.GPRS_Sending_Email = value.texto, true;
        if (known == FF_Host) return settings.GPRS_Friends_Sending_Host__ = value.texto, true;
        if (known == FF_Configured) return settings.GPRS_Sending_Config_Ok = value.valor != 0, true;
    }
    switch (known) {
        case FF_Period:
            settings.GPRS_Sending_Timing = std::clamp(value.AsInteger(), kShortestPeriod, kLongestPeriod);
            return true;
        case FF_IconSize:
            iconSize = std::clamp(value.AsInteger(), kSmallestIcon, kLargestIcon);
            return true;
        case FF_AtStart:
            settings.GPRS_ActivateFriends_at_Start = value.valor != 0;
            return true;
        case FF_Name:
            changed.name = value.texto;
            return CommitOwn(std::move(changed), error);
        case FF_Description:
            changed.description = value.texto;
            return CommitOwn(std::move(changed), error);
        case FF_CountryCode:
            return SetInternationalTelCode(value.texto, error);
        case FF_SocialName:
            return SetMyFaceBookUserName(value.texto, error);
        case FF_Icon:
            break;
        default:
            return false;
    }
    const bool isFile = value.texto.strlen() && !IsWebAddress(value.texto.View());
    changed.icon = value.texto;
    if (!(isFile ? TProtocolo_cPosServer::Get().wCommitMyIcon(value.texto, error)
                 : CommitOwn(changed, error)))
        return false;
    myself.ResetDib();
    return true;
}
