#include "QzDeviceBackEnd.h"
