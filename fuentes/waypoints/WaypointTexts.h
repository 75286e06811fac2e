#pragma once

// The numbers of this room's own texts in the section "Balizas".
enum WaypointText {
    WT_None = 18,
    WT_NoIcon = 26,
    WT_DefaultFileName = 60,
    WT_Default = 20300,       // the four positions of a label follow
    WT_NoBackground = 20305,  // plain and pin follow
    WT_OpenFile = 20308,
    WT_OpenAttachments,
    WT_Attach,
    WT_AttachmentsNotInGpx,
    WT_LinesSkipped,
    WT_RecordsMissing,
    WT_NotStored,
    WT_TimesNotStored,
    WT_Datum,
    WT_Unsorted,
    WT_FormatNotSupported,
};
