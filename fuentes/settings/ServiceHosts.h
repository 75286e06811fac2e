#pragma once

// The servers that this program's online services run on.
//
// Nobody runs them yet: names that end in ".invalid" never lead anywhere. Whoever does changes them here.
namespace services {

inline constexpr char kHostWeb[] = "www.varnogps.invalid";    // downloads, accounts, web pages
inline constexpr char kHostHal[] = "hal.varnogps.invalid";    // friends, live tracking
inline constexpr char kLiveHost[] = "live.varnogps.invalid";  // takes and hands out positions
inline constexpr char kHostWeather[] = "weather.varnogps.invalid";
inline constexpr char kUrlFriends[] = "friends.varnogps.invalid";
inline constexpr char kSupportPage[] = "support.varnogps.invalid";
inline constexpr char kContactEmail[] = "info@varnogps.invalid";

}  // namespace services
